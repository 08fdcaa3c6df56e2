import { formatCopper } from '../../base/money/money-text.ts'
import { piecesText } from '../../base/text.ts'
import { foundCoins, type LedgerLine } from '../../records/ledger/ledger-line.ts'
import { settled } from '../../rules/ledger/daily-summary.ts'
import { isHero } from '../../rules/party/character-placement.ts'
import type { RecapSource } from './recap-source.ts'
import { encounterName, ownShare, type SplitGroup, splitGroups, splitSourceId } from './split-groups.ts'

/** The coins that were shared out, and what encounters left to single purses. */
export function recapLootLines(source: RecapSource): string[] {
  const { viewer, table, lines, events, usedLines, ownPurseIds } = source
  const groups = splitGroups(lines, events, table.purses, { dm: viewer.kind === 'dm', ownPurseIds })
  const splits = groups.toReversed().map((group) => {
    for (const { id } of group.lines) usedLines.add(id)
    return splitLine(group, source)
  })
  return [...splits.filter((line) => line !== ''), ...awardLines(source), ...handedLines(source, groups)]
}

const fromDm = 'Given by the DM'

/** Many groups have no encounter award their loot: the DM puts it into their purses by hand. */
function handedLines(source: RecapSource, splits: readonly SplitGroup[]): string[] {
  const { viewer, table, lines, isFund, nameOf } = source
  // What one character got from the DM alone may be a secret, and what the DM's own people have is no loot.
  const isCompany = (purseId: string) => table.purses.some((purse) => purse.id === purseId && isHero(table, purse))
  const isTold = (purseId: string) =>
    isFund(purseId) || viewer.kind === 'player' || (viewer.kind === 'dm' && isCompany(purseId))
  const parts = new Map<string, string[]>()
  for (const [label, purses] of handedCoins(lines, splits))
    for (const [purseId, copper] of purses)
      if (copper > 0 && isTold(purseId))
        parts.set(label, [...(parts.get(label) ?? []), `${formatCopper(copper)} to ${nameOf(purseId)}`])
  const goods = handedGoods(source, isTold)
  if (goods.length > 0) parts.set(fromDm, [...(parts.get(fromDm) ?? []), ...goods])
  // What players give each other is theirs, but a fund is everybody's. Both sides of a gift say the same.
  const given = lines.filter(({ byHand, purseId }) => (byHand ? isTold(purseId) : isFund(purseId)))
  const gifts = new Map(given.flatMap(({ at, gift }) => (gift ? [[`${at} ${gift}`, `${gift}.`]] : [])))
  return [
    ...Array.from(parts, ([label, told]) => `${label.replace(/\.$/, '')}: ${told.join(', ')}.`),
    ...gifts.values(),
  ]
}

/** By what they were called, and by purse. Coins without a name of their own that were shared out are told as a split. */
function handedCoins(lines: readonly LedgerLine[], splits: readonly SplitGroup[]) {
  const coins = new Map<string, Map<string, number>>()
  const add = (label: string, purseId: string, copper: number) => {
    const purses = coins.get(label) ?? new Map<string, number>()
    coins.set(label, purses.set(purseId, (purses.get(purseId) ?? 0) + copper))
  }
  const isOfCoins = (split: SplitGroup) => split.lines.every((line) => line.split)
  const shared = new Map(splits.filter(isOfCoins).map(({ id, copper }) => [id, copper]))
  for (const line of lines) {
    const { purseId, copper, split } = line
    const label = handedAs(line)
    if (label !== undefined) add(label, purseId, copper)
    let left = split?.role === 'source' ? (shared.get(split.id) ?? 0) : 0
    for (const unnamed of [foundCoins, fromDm]) {
      const part = Math.min(left, Math.max(0, coins.get(unnamed)?.get(purseId) ?? 0))
      add(unnamed, purseId, -part)
      left -= part
    }
  }
  return coins
}

/** What the DM called the coins of a line, if they came by hand. */
function handedAs({ summary, copper, transactionType }: LedgerLine): string | undefined {
  if (summary === foundCoins) return foundCoins
  if (transactionType === 'payment') return copper > 0 && !summary.startsWith(settled) ? summary : undefined
  return /^(?:Adjusted coin in |DM character-sheet adjustment: )/.test(summary) ? fromDm : undefined
}

/** What was taken out again was a slip, and what went into the treasure pool is told with its claims. */
function handedGoods({ events, nameOf }: RecapSource, isTold: (purseId: string) => boolean): string[] {
  const goods = new Map<string, { name: string; quantity: number; purseId: string }>()
  for (const { byHand, lootPool, purseId = '' } of events) {
    if (lootPool?.pooled) goods.delete(lootPool.holdingId)
    if (!byHand) continue
    const { holdingId, name, quantity } = byHand
    goods.set(holdingId, { name, purseId, quantity: quantity + (goods.get(holdingId)?.quantity ?? 0) })
  }
  return [...goods.values()]
    .filter(({ quantity, purseId }) => quantity > 0 && isTold(purseId))
    .map(({ name, quantity, purseId }) => `${piecesText(quantity, name)} to ${nameOf(purseId)}`)
}

function splitLine(group: SplitGroup, source: RecapSource): string {
  const label = splitLabel(group, source)
  const shares = group.lines.filter(({ split }) => split?.role === 'share' || split?.role === 'remainder')
  if (source.viewer.kind === 'dm') {
    // What was left over went to one of them, or to a fund.
    const among = group.event?.split?.n ?? shares.filter(({ split }) => split?.role === 'share').length
    return `${label}: ${formatCopper(group.copper)}${among > 0 ? ` among ${among}` : ''}.`
  }
  if (source.viewer.kind === 'player') {
    const own = ownShare(group, source.ownPurseIds)
    return own > 0 ? `${label}: your share ${formatCopper(own)}.` : `${label}.`
  }
  const byPurse = new Map<string, number>()
  for (const { purseId, copper } of shares) byPurse.set(purseId, (byPurse.get(purseId) ?? 0) + copper)
  const parts = [...byPurse].map(([purseId, copper]) => `${formatCopper(copper)} to ${source.nameOf(purseId)}`)
  return parts.length > 0 ? `${label}: ${parts.join(', ')}.` : ''
}

function splitLabel(group: SplitGroup, { viewer, table, nameOf }: RecapSource): string {
  if (group.source === 'encounter') return `Encounter loot: ${encounterName(group.lines)}, coins split`
  if (group.lines.some(({ split }) => !split)) return group.title.replace(/ · \d+ shares?$/, '')
  const sourceId = splitSourceId(group)
  if (table.purses.some(({ id }) => id === sourceId)) return `Coin split from ${nameOf(sourceId ?? '')}`
  // Whoever got a share knows whose coins they were. The others may not know that there is such a person.
  if (viewer.kind === 'party') return 'Coin split'
  const share = group.lines.find(({ split }) => split?.role === 'share')
  const name = /^Split share from (.+)$/s.exec(share?.summary ?? '')?.[1]
  return name ? `Coin split from ${name}` : 'Coin split'
}

const lootPrefix = 'Encounter loot: '

function awardLines({ lines, usedLines, nameOf }: RecapSource): string[] {
  const awards = new Map<string, { title: string; parts: string[] }>()
  for (const line of lines) {
    const isAward = line.award !== undefined || line.summary.startsWith(lootPrefix)
    if (!isAward || line.split || usedLines.has(line.id)) continue
    usedLines.add(line.id)
    const { title, part } = awardText(line)
    const key = line.award?.receiptId ?? `legacy:${title}`
    const award = awards.get(key) ?? { title: '', parts: [] }
    award.title ||= title
    award.parts.push(`${part} to ${nameOf(line.purseId)}`)
    awards.set(key, award)
  }
  return [...awards.values()].map(({ title, parts }) => `${lootPrefix}${title || 'an encounter'}: ${parts.join(', ')}.`)
}

/** An item, then its encounter. Both may have brackets of their own: "Gem (fine) (Wolves (copy))". */
const inLastBrackets = /^(.*?) \(((?:[^()]|\([^()]*\))*)\)$/s

/** Which encounter a line tells of, and what it brought. */
function awardText({ award, copper, summary }: LedgerLine): { title: string; part: string } {
  const text = summary.startsWith(lootPrefix) ? summary.slice(lootPrefix.length) : summary
  const isItem = award ? award.role === 'item' : copper === 0
  if (!isItem) return { title: encounterName([{ summary: text }]), part: formatCopper(copper) }
  const [, item = text, title = ''] = inLastBrackets.exec(text) ?? []
  return { title, part: item }
}
