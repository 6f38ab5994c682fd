#pragma once

// For the work of RunOrLeave, before a step with visible effects: throws Cancelled when the caller has given the work
// up. Elsewhere it does nothing.
void ThrowIfGivenUp();
