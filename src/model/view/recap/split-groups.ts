/*
 * Rebuilds coin splits from the ledger lines and events that carry their ids, and words them for
 * one viewer. splitGroups gathers lines by split id, joins the event and the sales behind the
 * split, then has each group described as encounter loot or as a split from a purse. Only ledger
 * lines create a group: an event whose split has none yields nothing. The caller's arrays stay
 * untouched, but the groups hold the same line objects.
 */
import { compareNames } from '../../base/compare-names.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import { countOf } from '../../base/text.ts'
import { type Purse, removedPurse } from '../../records/characters/purse.ts'
import type { ActivityEvent } from '../../records/journal/activity-event.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'

/** One split of coins, with every ledger line that it wrote. */
export interface SplitGroup {
  id: string
  at: number
  kind: 'split'
  source: 'encounter' | 'fund'
  title: string
  detail: string
  copper: number
  lines: LedgerLine[]
  event?: ActivityEvent
  /** What a search looks through. */
  summary: string
}

export interface SplitViewer {
  dm: boolean
  ownPurseIds: readonly string[]
}

type Split = Pick<SplitGroup, 'id' | 'lines' | 'event'>

/** The coin splits among these lines and events, the newest first. */
export function splitGroups(
  lines: readonly LedgerLine[],
  events: readonly ActivityEvent[],
  purses: readonly Pick<Purse, 'id' | 'name'>[],
  viewer: SplitViewer,
): SplitGroup[] {
  const names = new Map(purses.map(({ id, name }) => [id, name]))
  const nameOf = (id: string | undefined) => names.get(id ?? '') ?? removedPurse
  return gather(lines, events)
    .map((split) => describe(split, nameOf, viewer))
    .toSorted((a, b) => b.at - a.at)
}

function gather(lines: readonly LedgerLine[], events: readonly ActivityEvent[]): Split[] {
  const splits = new Map<string, Split>()
  for (const line of lines) {
    if (!line.split) continue
    const split = splits.get(line.split.id)
    if (split) split.lines.push(line)
    else splits.set(line.split.id, { id: line.split.id, lines: [line] })
  }
  // Must run before the sales are matched, since splitSourceId asks the event first and falls back
  // on the source line. If several events name one split, the last one stays.
  for (const event of events) {
    const split = event.split && splits.get(event.split.id)
    if (split) split.event = event
  }
  for (const line of lines) {
    const split = splits.get(saleSplitId(line) ?? '')
    if (!split || line.purseId !== splitSourceId(split)) continue
    // A sale joins only at the exact time of the source line, or of the event if there is no
    // source line.
    if (line.at === (sourceLine(split) ?? split.event)?.at) split.lines.push(line)
  }
  for (const split of splits.values()) split.lines.sort(byRole)
  return [...splits.values()]
}

/** The split that a sale belongs to, when its coins were shared at once. */
function saleSplitId({ id, transactionType, split }: LedgerLine): string | undefined {
  // The id carries the link: `a7-sale-2` belongs to split `a7`. Lines with a split of their own
  // are already gathered and would otherwise be added twice.
  return transactionType === 'sale' && !split ? /^(.+)-sale-\d+$/.exec(id)?.[1] : undefined
}

export function splitSourceId({ lines, event }: Pick<Split, 'lines' | 'event'>): string | undefined {
  return event?.split?.sourceId ?? sourceLine({ lines })?.purseId
}

const sourceLine = ({ lines }: Pick<Split, 'lines'>) => lines.find(({ split }) => split?.role === 'source')

/**
 * Sales have no role and so come first, ahead of the source, the shares and the remainder.
 */
const roles = [undefined, 'source', 'share', 'remainder'] as const
function byRole(a: LedgerLine, b: LedgerLine): number {
  return roles.indexOf(a.split?.role) - roles.indexOf(b.split?.role) || compareNames(a.id, b.id)
}

function describe(split: Split, nameOf: (id?: string) => string, viewer: SplitViewer): SplitGroup {
  // Wording alone doesn't decide: a split with an event or a source line is told as one from a
  // purse, whatever its summaries say.
  const isEncounter =
    !split.event && !sourceLine(split) && split.lines.some(({ summary }) => summary.startsWith('Encounter loot'))
  const { title, detail, copper } = isEncounter ? encounterText(split, viewer) : fundText(split, nameOf, viewer)
  const own = viewer.dm ? 0 : ownShare(split, viewer.ownPurseIds)
  return {
    ...split,
    at: split.event?.at ?? split.lines[0]?.at ?? 0,
    kind: 'split',
    source: isEncounter ? 'encounter' : 'fund',
    title,
    detail: [detail, own > 0 && `your share +${formatCopper(own)}`].filter(Boolean).join(' · '),
    copper,
    summary: [title, ...split.lines.map((line) => `${nameOf(line.purseId)} ${line.summary}`)].join(' '),
  }
}

type SplitText = Pick<SplitGroup, 'title' | 'detail' | 'copper'>

function encounterText({ lines }: Split, { dm }: SplitViewer): SplitText {
  const shares = lines.filter(({ split }) => split?.role === 'share').length
  return {
    title: `Encounter loot: ${encounterName(lines)} · coins split${dm ? ` ${countOf(shares, 'way')}` : ''}`,
    detail: 'encounter award',
    copper: lines.reduce((sum, line) => sum + line.copper, 0),
  }
}

/** Which encounter the coins of a split came from. */
export function encounterName([first]: readonly Pick<LedgerLine, 'summary'>[]): string {
  // `Encounter loot share: Wolves (even rule)` gives `Wolves`.
  return (first?.summary ?? '').replace(/^Encounter loot (?:share|leftover): /, '').replace(/ \([^()]* rule\)$/, '')
}

/**
 * The event's amount wins; without it, a source line of -300 that kept 100 gives 300 + 100 = 400.
 * The share count and leftover rule need the event and are told to the DM alone.
 */
function fundText(split: Split, nameOf: (id?: string) => string, { dm }: SplitViewer): SplitText {
  const record = split.event?.split
  const source = sourceLine(split)
  const from = `from ${nameOf(splitSourceId(split))}`
  const sold = soldText(split.lines.filter((line) => !line.split))
  const title = sold ? `${sold} and split ${from}` : `Coin split ${from}`
  return {
    title: dm && record ? `${title} · ${countOf(record.n, 'share')}` : title,
    detail: dm && record ? `leftover rule: ${record.rule.replace('-', ' ')}` : '',
    copper: record?.copper ?? Math.abs(source?.copper ?? 0) + (source?.split?.keptShare ?? 0),
  }
}

function soldText(sales: readonly LedgerLine[]): string | undefined {
  const [first] = sales
  if (!first) return undefined
  // The last ` to ` parts item from shop: `Sold Key to Town to Smith` gives `Key to Town` and
  // `Smith`. With several sales, the first one's shop stands for them all.
  const [, what, shop = 'a shop'] = /^(?:Sold )?(.*?)(?: to ((?:(?! to ).)*))?$/s.exec(first.summary) ?? []
  return `Sold ${sales.length === 1 ? what : countOf(sales.length, 'item')} to ${shop}`
}

/** What a split brought these purses, with the share that its source kept. */
export function ownShare({ lines, event }: Pick<Split, 'lines' | 'event'>, ownPurseIds: readonly string[]): number {
  // The source line's own copper is left out, and only its keptShare counts: 100 kept and a share
  // of 50 make 150.
  const shares = lines.filter(({ split, purseId }) => split && split.role !== 'source' && ownPurseIds.includes(purseId))
  const source = splitSourceId({ lines, event })
  const kept = source !== undefined && ownPurseIds.includes(source) ? sourceLine({ lines })?.split?.keptShare : 0
  return shares.reduce((sum, { copper }) => sum + copper, kept ?? 0)
}
