/*
 * Turns the treasure pool's events into display rows: runs of claims are folded into one row, and
 * each resolution gets its own. treasurePoolRows walks the events from old to new, collecting
 * claims until a resolution or the end closes the run, and then puts the newest row first. Both
 * kinds of row pass through asRow, which adds the search text. The names and the viewer's own
 * purses are looked up through one shared Names object.
 */
import { formatCopper } from '../../base/money/money-text.ts'
import { countOf, firstName } from '../../base/text.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { ActivityEvent } from '../../records/journal/activity-event.ts'
import type { LootFavour } from '../../records/treasure/loot-favour.ts'
import type { LootResolution } from '../../records/treasure/loot-resolution.ts'
import { lootClaimLabels, lootMethodLabels, rollerNames } from '../../rules/treasure/pool-lots.ts'

interface TreasurePoolLine {
  id: string
  who: string
  item: string
  detail: string
  /** Of a claim: when it was marked. */
  at?: number
  /** It concerns the viewer's own purse. */
  own: boolean
}

/** One thing that happened to the treasure pool: items found their owners, or several claims were marked in a row. */
export interface TreasurePoolRow {
  id: string
  at: number
  kind: 'treasure pool'
  icon: 'claims' | 'resolve'
  title: string
  detail: string
  total: string
  lines: TreasurePoolLine[]
  /** What a search looks through. */
  summary: string
}

interface PoolReader {
  /** The viewer's; none for the DM. */
  ownPurseIds?: readonly string[]
}

interface Names {
  nameOf: (purseId: string) => string
  shortNameOf: (purseId: string) => string
  isOwn: (purseId: string) => boolean
}

type ClaimEvent = ActivityEvent & Required<Pick<ActivityEvent, 'lootClaim'>>

/** What these events tell of the treasure pool, the newest first. */
export function treasurePoolRows(
  events: readonly ActivityEvent[],
  purses: readonly Pick<Purse, 'id' | 'name'>[],
  { ownPurseIds = [] }: PoolReader = {},
): TreasurePoolRow[] {
  const known = new Map(purses.map(({ id, name }) => [id, name]))
  // Purses missing from the list still get a row, under a general name.
  const nameOf = (purseId: string) => known.get(purseId) ?? 'A character'
  const names: Names = {
    nameOf,
    shortNameOf: (purseId) => firstName(nameOf(purseId), purses),
    isOwn: (purseId) => ownPurseIds.includes(purseId),
  }
  const rows: TreasurePoolRow[] = []
  let claims: ClaimEvent[] = []
  const closeClaims = () => {
    if (claims.length > 0) rows.push(claimsRow(claims, names))
    claims = []
  }
  const ofPool = events.filter(({ lootClaim, lootResolution }) => lootClaim ?? lootResolution)
  // Runs only make sense in time order, so the events are sorted before they are folded, whatever
  // order they came in.
  for (const event of ofPool.toSorted((a, b) => a.at - b.at)) {
    const { lootClaim, lootResolution } = event
    if (lootClaim) claims.push({ ...event, lootClaim })
    if (!lootResolution) continue
    // Closing first keeps earlier claims in a row of their own, before the resolution; an event
    // with both a claim and a resolution adds its claim to that run.
    closeClaims()
    rows.push(resolutionRow(event, lootResolution, names))
  }
  // Claims after the last resolution are still open here and would be lost without this call.
  closeClaims()
  // The sort is stable, so reversing first puts the later of two rows with equal times on top: a
  // resolution stands above claims marked at the same moment.
  return rows.toReversed().toSorted((a, b) => b.at - a.at)
}

type Told = Omit<TreasurePoolRow, 'kind' | 'summary'>

const asRow = (row: Told): TreasurePoolRow => ({
  ...row,
  kind: 'treasure pool',
  summary: [row.title, ...row.lines.flatMap(({ who, item, detail }) => [who, item, detail])].join(' '),
})

/**
 * The id comes from the first claim and the time from the last, so a run that grows at its end
 * keeps its id while its time moves on.
 */
function claimsRow(claims: readonly ClaimEvent[], { nameOf, isOwn }: Names): TreasurePoolRow {
  return asRow({
    id: `claims-${claims[0]?.id}`,
    at: claims.at(-1)?.at ?? 0,
    icon: 'claims',
    title: `Claims marked · ${countOf(claims.length, 'change')}`,
    detail: 'treasure pool claims · no items moved',
    total: '',
    lines: claims.map(({ id, at, lootClaim: { purseId, name, choice, previous, by } }) => ({
      id,
      who: nameOf(purseId),
      item: name,
      detail: [
        [previous && lootClaimLabels[previous], lootClaimLabels[choice]].filter(Boolean).join(' → '),
        by === 'dm' ? ' · marked by the DM' : '',
      ].join(''),
      at,
      own: isOwn(purseId),
    })),
  })
}

function resolutionRow(
  { at, lootFavour }: ActivityEvent,
  { id, method, rolls, lots }: LootResolution,
  names: Names,
): TreasurePoolRow {
  // Worth is per award: 3 pieces at 50 copper make 150.
  const awards = lots.flatMap((lot) =>
    lot.awards.map((award) => ({ ...award, worth: award.quantity * lot.unitCopper })),
  )
  const given = awards.reduce((sum, { quantity }) => sum + quantity, 0)
  const worth = awards.reduce((sum, award) => sum + award.worth, 0)
  // A purse that wins several lots counts once. The title counts lots, the total counts pieces:
  // lots of 3 and 1 for the same purse are 2 items to 1 character, but 4 items in total.
  const recipients = new Set(awards.map(({ purseId }) => purseId)).size
  const favour = lootFavour && favourText(lootFavour, names)
  const facts = ['treasure pool', 'by the DM', lootMethodLabels[method], rolls && `${rollerNames[rolls]} rolls`, favour]
  return asRow({
    id,
    at,
    icon: 'resolve',
    title: `Treasure pool resolved · ${countOf(lots.length, 'item')} to ${countOf(recipients, 'character')}`,
    detail: facts.filter(Boolean).join(' · '),
    total: `${countOf(given, 'item')} · ${formatCopper(worth)}`,
    lines: lots.flatMap((lot) => awardLines(lot, { method, rolls, favour: lootFavour }, names)),
  })
}

function favourText({ basis, totals }: LootFavour, { shortNameOf }: Names): string {
  // The lowest total comes first, so whoever was furthest behind leads the list.
  const told = totals
    .toSorted((a, b) => a.copper - b.copper)
    .map(({ purseId, copper }) => `${shortNameOf(purseId)} ${formatCopper(copper)}`)
  const time = basis === 'session' ? 'this session' : 'campaign to date'
  return `favoured whoever was behind (${time}; totals used: ${told.join(', ')})`
}

interface Way extends Pick<LootResolution, 'method' | 'rolls'> {
  favour: LootFavour | undefined
}

function awardLines(
  { holdingId, fundId, name, unitCopper, rolls, awards }: LootResolution['lots'][number],
  { method, rolls: roller = 'server', favour }: Way,
  { nameOf, shortNameOf, isOwn }: Names,
): TreasurePoolLine[] {
  // The last number of each d100 list ranks the rollers, highest first, while all numbers are
  // shown: `50/80` comes before `50/12`. An empty list ranks as 0.
  const thrown = rolls
    .toSorted((a, b) => (b.d100.at(-1) ?? 0) - (a.d100.at(-1) ?? 0))
    .map(({ purseId, d100 }) => `${shortNameOf(purseId)} ${d100.join('/')}`)
  // A lot without rolls says so only under the random method; otherwise this is false and the
  // filter below drops it.
  const luck =
    thrown.length > 0 ? `${rollerNames[roller]} d100: ${thrown.join(', ')}` : method === 'random' && 'no roll needed'
  // Favour is looked up per lot, so a purse can be marked as behind for one item and not for
  // another.
  const behind = favour?.lots.find((lot) => lot.holdingId === holdingId)?.purseIds ?? []
  return awards.map(({ purseId, quantity, choice }) => ({
    id: `${holdingId}-${purseId}`,
    who: `${nameOf(fundId)} → ${nameOf(purseId)}`,
    item: `${name} × ${quantity}`,
    detail: [
      lootClaimLabels[choice],
      luck,
      behind.includes(purseId) && 'favoured (behind)',
      `value ${formatCopper(quantity * unitCopper)}`,
    ]
      .filter(Boolean)
      .join(' · '),
    own: isOwn(purseId),
  }))
}
