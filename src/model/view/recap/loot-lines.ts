import { formatCopper } from '../../base/money/money-text.ts'
import { foundCoins, type LedgerLine } from '../../records/ledger/ledger-line.ts'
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
  return [...splits.filter((line) => line !== ''), ...awardLines(source), ...foundLine(source)]
}

/** Many groups add their loot by hand instead of having an encounter award it. */
function foundLine({ lines, usedLines, nameOf }: RecapSource): string[] {
  const found = new Map<string, number>()
  for (const { id, purseId, copper, summary } of lines) {
    if (summary !== foundCoins || usedLines.has(id)) continue
    usedLines.add(id)
    found.set(purseId, (found.get(purseId) ?? 0) + copper)
  }
  const parts = [...found].map(([purseId, copper]) => `${formatCopper(copper)} to ${nameOf(purseId)}`)
  return parts.length > 0 ? [`${foundCoins}: ${parts.join(', ')}.`] : []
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
