import { must, Refusal } from './refusal.ts'
import { z } from './schema.ts'

const newer = 'That file was made by a newer version of Coinreckoner. Reload this page to get it, then try again.'

/** A file of a later version is no damaged one: whoever has it only needs that version. */
export function assertKnownVersion(file: unknown, newest: number): void {
  const { version } = (file ?? {}) as { version?: unknown }
  must(typeof version !== 'number' || version <= newest, newer)
}

/** The same for a file whose records have fields that joined since: its number stays. */
export function blameNewerVersion(error: unknown): never {
  const { cause } = error instanceof Refusal ? error : {}
  const isNewer = cause instanceof z.ZodError && cause.issues.some(({ code }) => code === 'unrecognized_keys')
  throw isNewer ? new Refusal(newer, { cause }) : error
}
