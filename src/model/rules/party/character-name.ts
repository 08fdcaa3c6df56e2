import { findById } from '../../base/index-of-id.ts'
import type { Journal } from '../../records/journal/journal.ts'

interface Named {
  readonly id: string
  readonly name: string
}

/** What somebody is called, or was called when they left the campaign. */
export function characterName(
  id: string,
  purses: readonly Named[],
  former: Journal['formerCharacters'] = [],
): string | undefined {
  return (findById(purses, id) ?? findById(former, id))?.name
}
