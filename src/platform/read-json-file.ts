import { assertKnownVersion } from '#model/base/known-version.ts'
import { refuse } from '#model/base/refusal.ts'
import { readTextFile } from './read-text-file.ts'

/** The kinds of files that the application writes itself, each with its newest version. */
const ownFiles: Partial<Record<string, number>> = {
  velto: 2,
  'velto-table': 1,
  'velto-bill': 1,
  'coinreckon-locked': 1,
}

const ownBeginning = new RegExp(`^\\s*\\{\\s*"kind"\\s*:\\s*"(?:${Object.keys(ownFiles).join('|')})"`)

/** Refuses a file of the application's own that only a later version understands. */
export function assertReadableKind(file: unknown): void {
  const { kind } = (file ?? {}) as { kind?: unknown }
  const newest = ownFiles[String(kind)]
  if (newest !== undefined) assertKnownVersion(file, newest)
}

/** What a file or a text holds. A damaged one is refused in the user's words, not in the browser's. */
export async function readJsonFile(file: Blob, otherwise: string): Promise<unknown> {
  const text = await readTextFile(file)
  let value: unknown
  try {
    value = JSON.parse(text)
  } catch {
    refuse(
      ownBeginning.test(text)
        ? 'That file is damaged: its end is missing, or something in it was changed. Use another copy of it.'
        : otherwise,
    )
  }
  assertReadableKind(value)
  return value
}
