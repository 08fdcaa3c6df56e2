import { type Command, commandDefinition } from '#model/engine/vocabulary.ts'

/** The texts that somebody wrote for an action: where no room takes it, they are nowhere else. */
export function writtenIn(command: Command): string[] {
  const told = commandDefinition(command)?.written?.(command)
  if (told) return told
  if ('text' in command && command.text) return [command.text]
  const seen = new Set<string>()
  const written = new Set<string>()
  const look = (value: unknown, texts: Set<string>): void => {
    if (typeof value === 'string') texts.add(value)
    // Lines of the ledger and of what happened write themselves.
    else if (typeof value === 'object' && value !== null && !('summary' in value && 'at' in value))
      for (const [name, part] of Object.entries(value)) look(part, /^(?:before|expect|seen)/.test(name) ? seen : texts)
  }
  look(command, written)
  return [...written].filter((text) => !seen.has(text) && /\S\s+\S+\s+\S/.test(text))
}
