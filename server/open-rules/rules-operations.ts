/*
 * Answers searches of the open rules one page at a time. Both ways of asking end in the same
 * search, which awaits the list for the query's edition and kind and hands it to the name filter.
 * The scoped way first finds the caller's seat and room, and searches only once the room's
 * reference access allows that kind.
 */
import type { Open5eQuery, Open5eResults } from '#contract/open-rules/open5e-search.ts'
import type { OpenRulesSettings, ReadOpen5e } from '#contract/open-rules/open5e.ts'
import type { ServerFunctions } from '#contract/server-functions.ts'
import { must } from '#model/base/refusal.ts'
import { checkReferenceAccess, referenceSectionFor } from '#model/rules/library/reference-access.ts'
import type { Answers } from '../answer-operations.ts'
import { admitSeat, roomOf } from '../rooms/admit-seat.ts'
import { createOpen5eLists, type EntryList, plainName } from './open5e-lists.ts'

export type RulesOperations = Pick<Answers<ServerFunctions>, 'searchOpen5e' | 'searchScopedOpen5e'>

/** Searches the open rules, for everybody and for the seats of a shared room. */
export function rulesOperations(settings: OpenRulesSettings, read: ReadOpen5e): RulesOperations {
  const readList = createOpen5eLists(settings, read)
  const search = async (query: Open5eQuery) => findEntries(await readList(query.edition, query.kind), query)
  return {
    searchOpen5e: search,
    async searchScopedOpen5e({ campaign, ...query }, _, service) {
      const caller = await admitSeat(service, campaign)
      const { room, seat } = await roomOf(service, caller)
      // A running encounter in the room or a fighting caller is enough to count as combat here.
      // The check stands before the search, so a refused seat causes no list to be read.
      const { allowed, reason } = checkReferenceAccess(
        seat.role,
        room.table.journal.referenceAccess,
        room.encounterActive === 1 || Boolean(caller.isFighting),
        referenceSectionFor(query.kind),
      )
      must(allowed, reason)
      return search(query)
    },
  }
}

const pageLength = 20

/** The entries whose names hold every word; first those that begin as they were typed. */
export function findEntries(list: EntryList, { query, page }: Pick<Open5eQuery, 'query' | 'page'>): Open5eResults {
  const typed = plainName(query)
  const words = typed.split(' ')
  const found = list.filter(({ plain }) => words.every((word) => plain.includes(word)))
  const begins = found.filter(({ plain }) => plain.startsWith(typed))
  const others = found.filter(({ plain }) => !plain.startsWith(typed))
  // Pages count from 1. Page 2 ends at 40 and takes entries 20 up to 40; more is true only if
  // there is a 41st match.
  const end = page * pageLength
  return {
    count: found.length,
    more: found.length > end,
    entries: [...begins, ...others].slice(end - pageLength, end).map(({ entry }) => entry),
  }
}
