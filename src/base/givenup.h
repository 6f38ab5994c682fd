#pragma once

// Within the work of RunOrLeave, before a step that others would see: throws Cancelled when its caller has given it up,
// as nobody expects it any more. Elsewhere it does nothing.
void ThrowIfGivenUp();
