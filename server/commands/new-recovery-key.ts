// Runs the administration script merely by importing it; nothing awaits it here.
void import('../../scripts/lib/administer.mjs')
