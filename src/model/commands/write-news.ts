import { derivedId } from '../base/derived-id.ts'
import { findById } from '../base/index-of-id.ts'
import { formatCopper } from '../base/money/money-text.ts'
import { cutText } from '../base/text.ts'
import { readPropertyOperations } from '../records/estates/property-operations.ts'
import type { News } from '../records/journal/news.ts'
import { canAccessPropertyStorage } from '../rules/estates/storage-access.ts'
import { isNpcCharacter } from '../rules/party/character-placement.ts'
import type { CommandContext } from './command-context.ts'

/** How much of it is kept for each purse: players may miss an evening or two. */
const kept = 20

/** What goes on for a while, such as a pack that the DM fills, is told in one. */
const aWhile = 600_000

/** More begins a news of its own. */
const mostLines = 50

type Text = Omit<News, 'id' | 'at' | 'purseId'>

/**
 * Tells what others did to a purse's coins and goods, for as long as its players may be away: whoever acts for the purse
 * reads it, and nobody else. Whoever a command tells several things reads them in one, to which `besides` is what this adds.
 */
export function writeNews(
  { before, draft, run, now }: CommandContext,
  purseId: string,
  { text, lines = [], besides, ...about }: Text & { besides?: string },
): void {
  const purse = findById(before.purses, purseId)
  if (!purse || isNpcCharacter(before, purse)) return
  draft.journal.news ??= []
  const { news } = draft.journal
  // Each faction's stands by itself: it goes when players are no longer to know of that one.
  const { factionId } = about
  const id = derivedId(run.command.id, `-news-${factionId ? `${factionId}-` : ''}${purseId}`)
  const known = findById(news, id)
  const more = known && besides ? [besides] : lines
  // One command says nothing twice. What an earlier one said may happen again.
  const earlier =
    (known?.since && before.journal.news?.find((one) => (one.since ?? one.id) === known.since)?.lines) || []
  const own = [...(known?.lines?.slice(earlier.length) ?? []), ...more.map((line) => cutText(line, 500))]
  const all = [...earlier, ...new Set(own)].slice(0, mostLines)
  if (known) {
    if (all.length > 0) known.lines = all
    return
  }
  const isTheirs = (entry: News) => entry.purseId === purseId
  const isLike = (entry: News) => isTheirs(entry) && entry.text === text && entry.factionId === factionId
  const last = all.length > 0 ? news.findLast(isLike) : undefined
  let since: string | undefined
  if (last?.lines && now - last.at < aWhile && last.lines.length + all.length <= mostLines) {
    all.unshift(...last.lines)
    news.splice(news.indexOf(last), 1)
    since = last.since ?? last.id
  }
  if (news.filter(isTheirs).length >= kept) news.splice(news.findIndex(isTheirs), 1)
  news.push({
    id,
    at: now,
    purseId,
    ...about,
    text: cutText(text, 1500),
    ...(since && { since }),
    ...(all.length > 0 && { lines: all }),
  })
}

/**
 * Tells everybody whose coins this command moved, by the ledger's new lines, and whom it brought goods. Whoever acts for a
 * purse themselves knows; and of a fund, only what was meant for it is news.
 */
export function tellOfMoves(
  context: CommandContext,
  why: string,
  goods: ReadonlyMap<string, string[]> = new Map(),
): void {
  const { before, draft } = context
  const lines = draft.ledger.slice(before.ledger.length).filter(({ transactionType }) => transactionType !== 'sale')
  for (const purseId of new Set([...lines.map((line) => line.purseId), ...goods.keys()])) {
    const purse = findById(before.purses, purseId)
    const isFund = purse?.kind === 'party'
    const own = lines.filter((line) => line.purseId === purseId && !(isFund && line.split))
    const copper = own.reduce((sum, line) => sum + line.copper, 0)
    const what = [copper !== 0 && formatCopper(Math.abs(copper)), ...(goods.get(purseId) ?? [])].filter(Boolean)
    if (purse && what.length > 0)
      tellOwners(context, purseId, `${purse.name} ${copper < 0 ? 'paid' : 'got'} ${what.join(', ')}: ${why}`)
  }
}

/** Tells whoever acts for a purse what somebody else did with its coins or goods, or with what it had ordered. */
export function tellOwners(
  context: CommandContext,
  purseId: string,
  text: string,
  about: Omit<Text, 'text'> = { money: true },
): void {
  const { role, purseIds } = context.actor
  if (role === 'dm' || !purseIds.includes(purseId)) writeNews(context, purseId, { ...about, text })
}

/**
 * Tells what the DM did at a property: its owners read it, and the characters who could see the property until now. Some
 * of them may have lost sight of it by this very command.
 */
export function writePropertyNews(
  context: CommandContext,
  { propertyId, ownerIds }: { propertyId: string; ownerIds: readonly string[] },
  text: Omit<Text, 'propertyId'>,
): void {
  const guests = context.before.purses.filter(
    ({ id, kind }) => kind === 'character' && isLetIn(context, propertyId, id),
  )
  for (const purseId of new Set([...ownerIds, ...guests.map(({ id }) => id)]))
    writeNews(context, purseId, { ...text, propertyId })
}

/**
 * Tells a player who had asked for something at a property what came of it, where they don't see any more what goes on there,
 * as when it was sold meanwhile. What it is called by now isn't theirs to know.
 */
export function tellFormerGuest(
  context: CommandContext,
  { propertyId, requestedBy }: { propertyId: string; requestedBy: string },
  textAt: (property: string) => string,
): void {
  const { purseIds = [] } = findById(context.options.playerSeats ?? [], requestedBy) ?? {}
  if (isLetIn(context, propertyId, ...purseIds)) return
  const text = textAt('a property that is closed to you by now')
  for (const purseId of purseIds)
    if (findById(context.before.purses, purseId)?.kind === 'character')
      writeNews(context, purseId, { propertyId, text })
}

function isLetIn({ before }: CommandContext, propertyId: string, ...purseIds: readonly string[]): boolean {
  const operations = readPropertyOperations(before.journal.propertyOperations)
  return canAccessPropertyStorage(before, operations, propertyId, { role: 'player', purseIds })
}
