#pragma once

class CommandTable;
class Counting;

void RegisterCounting(CommandTable& table, Counting& counting);
