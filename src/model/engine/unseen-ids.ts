import { derivedId } from '../base/derived-id.ts'
import type { Actor } from '../records/actor.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import { playerView } from '../view/player-view.ts'
import type { Command } from './vocabulary.ts'

const holdsIds = (name: string) => /(?:^i|I)ds?$/.test(name)

type Fields = Readonly<Record<string, unknown>>

function noteIds(value: unknown, ids: Set<string>, name = ''): void {
  if (typeof value === 'string') {
    if (holdsIds(name)) ids.add(value)
  } else if (Array.isArray(value)) for (const each of value) noteIds(each, ids, name)
  else for (const inner in value as Fields) noteIds((value as Fields)[inner], ids, inner)
}

/** Takes out of some ids those that stand anywhere in a value, but for what `besides` holds at the same place. */
function strike(ids: Set<string>, value: unknown, besides?: unknown): void {
  if (typeof value === 'string') ids.delete(value)
  if (typeof value !== 'object' || value === null || value === besides || ids.size === 0) return
  if (!Array.isArray(value)) {
    for (const name in value) strike(ids, (value as Fields)[name], (besides as Fields | undefined)?.[name])
    return
  }
  const others: readonly unknown[] = Array.isArray(besides) ? besides : []
  let at = 0
  for (const each of value as readonly unknown[])
    if (typeof each === 'object' && each === others[at]) at += 1
    else strike(ids, each)
}

/**
 * What a player asks for, with ids that nothing has in the place of those that only hidden records have; the very same
 * command if it names none.
 */
export function withoutUnseenIds(table: CampaignTable, actor: Actor, command: Command): Command {
  const { id, ...fields } = command
  const named = new Set<string>()
  noteIds(fields, named)
  const view = playerView(table, actor, { directory: true })
  const elsewhere = new Set(named)
  strike(elsewhere, table, view)
  // Whoever missed the last of an offer hears that it is sold, though hidden lines tell who has it.
  for (const { id: listingId, quantity } of table.listings) if (quantity === 0) elsewhere.add(listingId)
  const unseen = new Set([...named].filter((each) => !elsewhere.has(each)))
  strike(unseen, view)
  if (unseen.size === 0) return command
  const other = (value: unknown) =>
    typeof value === 'string' && unseen.has(value) ? derivedId(value, '-unseen') : value
  const swap = (name: string, value: unknown): unknown => {
    if (!holdsIds(name)) return value
    return Array.isArray(value) ? value.map(other) : other(value)
  }
  return { ...(JSON.parse(JSON.stringify(fields), swap) as Command), id }
}
