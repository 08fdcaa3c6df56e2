import { countOf, joinNames, piecesText } from '#model/base/text.ts'
import { groupBy } from '#model/base/group-by.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readHandouts } from '#model/records/notes/handout.ts'
import { isReturn } from '#model/records/world/tabletop-session.ts'
import { daysNews } from '#model/rules/answers/days-news.ts'
import { toldAnswers } from '#model/rules/answers/told-answers.ts'
import { unnamedEvenings } from '#model/rules/journal/unnamed-evenings.ts'
import { propertiesOf } from '#model/rules/estates/storage-access.ts'
import { toldName } from '#model/rules/items/told-holding.ts'
import { poolLots } from '#model/rules/treasure/pool-lots.ts'
import { propertyAnchorId } from '#shell/links/anchors.ts'
import { handoutAnchorId } from '#shell/links/handout-anchor.ts'
import { journalEntryHref, journalSessionHref } from '#shell/links/journal-anchors.ts'

/** Something that others did and that concerns a player. */
export interface PlayerNews {
  kind: string
  id: string
  status: string
  text: string
  href: string
  /** What else there is to it. */
  lines?: readonly string[]
  /** The character whom it concerns, where it is one. */
  purseId?: string
  npcId?: string
  /** When the players got it to read. */
  at?: number
  /** It is told for as long as it is so. */
  stays?: true
  /** Other news tells the same. */
  toldByOther?: true
}

/** The map to which the DM called everybody last, such as for a fight: nothing says when that is over. */
function sceneNews({ journal }: CampaignTable): PlayerNews[] {
  const { tabletop, maps = [] } = journal.world ?? {}
  const map = findById(maps, tabletop?.activeMapId ?? '')
  if (!map || !tabletop?.activationId || isReturn(tabletop.activationId)) return []
  const text = `The DM called everybody to a map: ${map.name}`
  return [{ kind: 'scene', id: tabletop.activationId, status: 'called', text, href: '/maps' }]
}

/** The maps that the DM shared: a torn letter may be among them. Whoever is called to one hears of that. */
function mapNews({ journal }: CampaignTable): PlayerNews[] {
  const { tabletop, maps = [] } = journal.world ?? {}
  return maps.map(({ id, name }) => {
    const href = `/maps?map=${encodeURIComponent(id)}`
    const isCalled = id === tabletop?.activeMapId
    return { kind: 'map', id, status: 'open', text: `New map: ${name}`, href, ...(isCalled && { toldByOther: true }) }
  })
}

/** What is told to whoever has the maps open, since they turn to where the DM calls everybody. */
export const callNews = (table: CampaignTable): PlayerNews[] => [
  ...sceneNews(table),
  ...mapNews(table).filter(({ toldByOther }) => toldByOther),
]

/**
 * The last evening of which the player has records, and the one that is played now: whoever missed the last reads first what
 * happened. One that the DM never started has only an end.
 */
function sessionNews({ journal }: CampaignTable): PlayerNews[] {
  const { sessions, reports = [] } = journal
  const unnamed = unnamedEvenings(journal)
  const ended = reports.findLast((report) => findById(sessions, report.id) || unnamed.includes(report))
  const running = sessions.findLast(({ endedAt }) => endedAt === undefined)
  const news: PlayerNews[] = []
  if (ended) {
    const { id, at } = ended
    const name = findById(sessions, id)?.name
    const text = name === undefined ? 'A session has ended: read its recap' : `“${name}” has ended`
    news.push({ kind: 'session', id: `${id}-ended`, status: 'ended', text, href: journalSessionHref(id), at })
  }
  if (running) {
    const { id, name } = running
    const href = '/?view=overview#sessions'
    news.push({ kind: 'session', id: `${id}-running`, status: 'running', text: `“${name}” has begun`, href })
  }
  return news
}

/** Hours that did something for a character. */
function restNews({ journal }: CampaignTable, mine: readonly string[]): PlayerNews[] {
  return (journal.world?.timeHistory ?? [])
    .filter(({ rest, purseIds }) => rest !== 'none' && purseIds.some((id) => mine.includes(id)))
    .map(({ id, hours, rest }) => {
      return {
        kind: 'rest',
        id,
        status: 'rested',
        text: `A ${rest} rest: ${countOf(hours, 'hour')} passed`,
        href: '/characters',
      }
    })
}

/** What the DM gave everybody to read. */
function handoutNews({ handouts }: CampaignTable): PlayerNews[] {
  return readHandouts(handouts).map(({ id, title, at }) => {
    const href = `/library#${handoutAnchorId(id)}`
    return {
      kind: 'handout',
      id: at === undefined ? id : `${id}:${at}`,
      status: 'shared',
      text: `New handout: ${title}`,
      href,
      ...(at !== undefined && { at }),
    }
  })
}

/** What others wrote for everybody, such as the recap of an evening that somebody missed. */
function journalNews({ journal }: CampaignTable, mine: readonly string[]): PlayerNews[] {
  return (journal.entries ?? [])
    .filter(({ visibility, purseId }) => visibility === 'party' && !mine.includes(purseId))
    .map(({ id, title, at }) => {
      const text = `New in the journal: ${title}`
      return { kind: 'page', id, status: 'written', text, href: journalEntryHref(id), at }
    })
}

/** The factions that the party has come to know. */
function factionNews({ journal }: CampaignTable): PlayerNews[] {
  return (journal.factions ?? []).map(({ id, name }) => {
    const href = `/features/factions?faction=${encodeURIComponent(id)}`
    return { kind: 'faction', id, status: 'known', text: `You have heard of a faction: ${name}`, href }
  })
}

/** Whether the DM lets the player spend what the party has together. */
function fundNews({ purses }: CampaignTable, mine: readonly string[]): PlayerNews {
  const funds = purses.filter(({ id, kind }) => kind === 'party' && mine.includes(id)).map(({ name }) => name)
  const [status, text] =
    funds.length > 0
      ? ['open', `The DM lets you spend from ${joinNames(funds)}`]
      : ['cancelled', 'You can’t spend from the party’s fund any more']
  return { kind: 'fund', id: 'funds', status, text, href: '/party' }
}

/** Houses, land and ships that others got for the party, or let the player use. */
function propertyNews(table: CampaignTable, mine: readonly string[]): PlayerNews[] {
  return propertiesOf(table, { role: 'player', purseIds: mine })
    .filter(({ purseId }) => !mine.includes(purseId))
    .map(({ id, name, purseId }) => {
      const isOurs = findById(table.purses, purseId)?.kind === 'party'
      const text = isOurs ? `The party has a property: ${name}` : `A property is open to you: ${name}`
      return { kind: 'property', id, status: 'open', text, href: `/features/properties#${propertyAnchorId(id)}` }
    })
}

/** What came into the treasure pool, each time in one. Home counts instead what still waits for a claim. */
export function poolNews(table: CampaignTable): PlayerNews[] {
  const arrivals = groupBy(poolLots(table), ({ pool }) => pool?.at ?? 0)
  return Array.from(arrivals, ([at, lots]) => {
    const goods = lots.map((lot) => piecesText(lot.quantity, toldName(lot))).join(', ')
    const text = `New in the treasure pool: ${goods}`
    return { kind: 'pool', id: String(at), status: 'pooled', text, href: '/party?section=pool' }
  })
}

/** The days that passed. */
export function passedDays(table: CampaignTable, missed?: ReadonlySet<string>): PlayerNews[] {
  return daysNews(table, missed).map(({ id, days, fromDay, lines }) => ({
    kind: 'days',
    id,
    status: 'passed',
    text: `${countOf(days, 'day')} passed (day ${fromDay} to ${fromDay + days})`,
    href: '/features/finances',
    lines,
  }))
}

/** What the DM answered, the days that passed, and where the DM wants everybody. */
export function playerNews(table: CampaignTable, mine: readonly string[], buyers = mine): PlayerNews[] {
  // A token that moves tells it itself.
  const answers = toldAnswers(table, mine).filter(({ kind, status }) => kind !== 'move' || status !== 'approved')
  return [
    ...sceneNews(table),
    ...mapNews(table),
    ...sessionNews(table),
    ...restNews(table, mine),
    ...handoutNews(table),
    ...journalNews(table, mine),
    ...factionNews(table),
    ...propertyNews(table, buyers),
    fundNews(table, mine),
    ...answers,
    ...passedDays(table),
  ]
}
