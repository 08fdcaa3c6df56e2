import { must } from './refusal.ts'

/** A file of a later version is no damaged one: whoever has it only needs that version. */
export function assertKnownVersion(file: unknown, newest: number): void {
  const { version } = (file ?? {}) as { version?: unknown }
  must(
    typeof version !== 'number' || version <= newest,
    'That file was made by a newer version of Coinreckoner. Reload this page to get it, then try again.',
  )
}
