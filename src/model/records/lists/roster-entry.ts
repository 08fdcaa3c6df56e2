import { firstOfEach, listIn, textOf, trimmedText } from './stored-list.ts'

/** A purse that a player's own device knows by name only: somebody to give things to. */
export interface RosterEntry {
  id: string
  name: string
  kind: 'character' | 'party'
}

export function readRoster(stored: unknown): RosterEntry[] {
  const people = listIn(stored, 'people').flatMap((entry): RosterEntry[] => {
    const [id, name, kind] = [textOf(entry['id']), trimmedText(entry['name']), entry['kind']]
    return id && name && (kind === 'character' || kind === 'party') ? [{ id, name, kind }] : []
  })
  return firstOfEach(people, 'id')
}
