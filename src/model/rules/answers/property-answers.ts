import { findById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { PropertyJob } from '../../records/estates/property-job.ts'
import type { News } from '../../records/journal/news.ts'
import { heldUp } from '../review/held-up.ts'
import type { UnaskedKind } from '../review/review-request.ts'
import { decisionText, type Teller } from './answer.ts'
import { talkHref } from './people-answers.ts'

/** A property or a ship has several masters: each of them is told, whoever asked. */
const place = ({ holdings }: CampaignTable, propertyId: string, unknown = 'your property') => ({
  name: findById(holdings, propertyId)?.name ?? unknown,
  href: `/features/properties#property-${encodeURIComponent(propertyId)}`,
})

/** What was written down for a character to hear, of properties, coins, offers, factions and the treasure pool. */
export const newsAnswers: Teller = ({ table, isOwn }) => {
  const own = (table.journal.news ?? []).filter(({ purseId }) => isOwn(purseId))
  // Who acts for several purses hears once what was told to each of them, from the one that was told most.
  const isToldByOther = ({ at, text, lines = [] }: News, index: number) =>
    own.some(
      (other, otherIndex) =>
        other.at === at &&
        other.text === text &&
        lines.every((line) => other.lines?.includes(line)) &&
        ((other.lines?.length ?? 0) > lines.length || otherIndex < index),
    )
  return own.map((news, index) => {
    const {
      id,
      since,
      purseId,
      propertyId,
      shopId,
      factionId,
      npcId,
      money,
      goods,
      experience,
      place: isPlace,
      offer,
      text,
      lines,
    } = news
    return {
      id: since ?? id,
      status: lines ? String(lines.length) : 'told',
      purseId,
      text,
      ...(lines && { lines }),
      ...(isToldByOther(news, index) && { toldByOther: true }),
      href:
        (propertyId !== undefined && place(table, propertyId).href) ||
        (shopId !== undefined && orderHref(table, shopId)) ||
        (money && '/features/finances') ||
        (goods && '/party?section=funds') ||
        (experience && '/characters') ||
        (isPlace && '/party?section=characters') ||
        (offer && '/features/trading') ||
        (npcId !== undefined && talkHref(npcId)) ||
        (factionId !== undefined && `/features/factions?faction=${encodeURIComponent(factionId)}`) ||
        '/party?section=pool',
    }
  })
}

/** Orders stand at their shop. From afar, the market's registers have what is known of them. */
const orderHref = ({ shops }: CampaignTable, shopId: string, part = 'services') =>
  findById(shops, shopId) ? `/shop/${encodeURIComponent(shopId)}#${part}` : `/market#${part}-register`

/** What was made and is paid for, for as long as it waits to be fetched: the party may be far away by then. */
export const readyAnswers: Teller = ({ table, isOwn }) => {
  const { services, blacksmith } = table.journal
  const made = [
    ...(services?.orders ?? []).flatMap((order) => {
      const { output } = order.terms.offer
      return output.kind === 'holding' ? { ...order, name: output.name, part: 'services' } : []
    }),
    ...(blacksmith?.orders ?? []).map((order) => ({ ...order, name: order.terms.design.name, part: 'forge' })),
  ]
  return made
    .filter(({ status, purseId }) => status === 'ready' && isOwn(purseId))
    .map(({ id, status, purseId, name, part, terms: { shopId, shopName } }) => {
      const text = `Ready to collect at ${shopName}: ${name}`
      const href = orderHref(table, shopId, part)
      // The days that finished it have told of it.
      return { id: `${id}:ready`, status, purseId, text, href, stays: true, toldByOther: true }
    })
}

const withMessage = (text: string, message: string) => (message ? `${text} · ${message}` : text)

export const hireAnswers: Teller = ({ table }) =>
  (table.journal.propertyOperations?.staff ?? [])
    .filter(({ status }) => status === 'active' || status === 'denied')
    .map(({ id, propertyId, name, status }) => {
      const { name: property, href } = place(table, propertyId)
      const text =
        status === 'active' ? `${name} works at ${property}` : `The DM declined to hire ${name} at ${property}`
      return { id, status, text, href }
    })

/** The days that ended it have told of it. Whoever gets a ship would read of each voyage that it ever made. */
const isOver = <Status extends string>(record: { status: Status }, end: NoInfer<Status>) =>
  record.status === end && ({ toldByOther: true } as const)

export const jobAnswers: Teller = ({ table }) =>
  (table.journal.propertyOperations?.jobs ?? [])
    .filter(({ status }) => status !== 'draft' && status !== 'cancelled')
    .map((job) => {
      const { name, href } = place(table, job.propertyId)
      return { id: job.id, status: job.status, text: jobAnswer(job, name), href, ...isOver(job, 'completed') }
    })

export const jobAnswer = ({ name, status, message }: PropertyJob, property: string): string =>
  status === 'denied'
    ? withMessage(`The DM declined work at ${property}: ${name}`, message)
    : `Work approved at ${property}: ${name}`

/** A player's copy has only the own ones. */
export const withdrawalAnswers: Teller = ({ table }) =>
  (table.journal.propertyOperations?.withdrawals ?? [])
    .filter(({ status }) => status !== 'pending' && status !== 'cancelled')
    .map(({ id, propertyId, status, reason }) => {
      const { name, href } = place(table, propertyId)
      const text = decisionText('withdrawal', status === 'denied' ? status : 'approved', name, reason)
      return { id, status, text, href }
    })

/** What stands still there, for as long as it does. */
export const heldUpAnswers =
  (kind: UnaskedKind): Teller =>
  ({ table }) =>
    heldUp(table, kind).flatMap(({ id, propertyId, told: text, turn }) => {
      const { href } = place(table, propertyId)
      return text ? { id: `${id}:${turn}`, status: 'held-up', text, href, stays: true } : []
    })

export const boardingAnswers: Teller = ({ table, isOwn }) =>
  (table.journal.fleet?.boarding ?? [])
    .filter(({ purseId, status }) => isOwn(purseId) && status !== 'pending')
    .map(({ id, purseId, propertyId, action, status }) => {
      const { name, href } = place(table, propertyId, 'the ship')
      const text = decisionText('request', status, `${action === 'board' ? 'to board' : 'to leave'} ${name}`)
      return { id, status, purseId, text, href }
    })

export const voyageAnswers: Teller = ({ table }) =>
  (table.journal.fleet?.voyages ?? [])
    .filter(({ status }) => status !== 'proposed' && status !== 'cancelled')
    .map(({ id, propertyId, status, message }) => {
      const { name, href } = place(table, propertyId)
      const text =
        status === 'dm-overridden'
          ? withMessage(`The voyage of ${name} has ended`, message)
          : status === 'denied'
            ? `The DM declined the voyage of ${name}`
            : `Voyage approved: ${name}`
      return { id, status, text, href, ...isOver({ status }, 'arrived') }
    })
