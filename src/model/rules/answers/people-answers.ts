import { findById } from '../../base/index-of-id.ts'
import { cutText } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Conversation } from '../../records/npcs/conversation.ts'
import { isCounterOver } from '../npcs/barter/counter-over.ts'
import { dealText } from '../npcs/barter/trade-side.ts'
import { isSold } from '../npcs/thread-messages.ts'
import { isAwaited, unanswered } from '../review/message.ts'
import { serviceOrderTitle } from '../services/service-order-title.ts'
import { decisionText, type Teller, type Told } from './answer.ts'

const tradingHref = '/features/trading'
export const talkHref = (npcId: string) => `/features/npcs?npc=${encodeURIComponent(npcId)}`
/** To what an NPC and one of the characters have said to each other. */
export const threadHref = ({ id, npcId }: Pick<Conversation, 'id' | 'npcId'>) =>
  `${talkHref(npcId)}&talk=${encodeURIComponent(id)}#npc-messages`

function nameOf({ journal, purses }: CampaignTable, purseId: string): string {
  const { npcs = [], partyCharacters = [] } = journal.world ?? {}
  return [npcs, purses, partyCharacters].map((list) => findById(list, purseId)?.name).find(Boolean) ?? 'Somebody'
}

export const serviceAnswers: Teller = ({ table, isOwn }) =>
  (table.journal.services?.orders ?? []).flatMap((order): Told[] => {
    const { id, purseId, terms, status, message, answer, history, reveal } = order
    const { route, item, npcId, npcName } = terms
    const wasAsked = history.some((entry) => entry.status === 'requested')
    // A coach is decided about as a journey.
    if (!isOwn(purseId) || !wasAsked || route || status === 'requested' || status === 'cancelled') return []
    if (reveal && item) {
      const text = [`${npcName} told you about ${item.name}`, answer].filter(Boolean).join(' · ')
      return [{ id, status, purseId, npcId, text, href: talkHref(npcId) }]
    }
    const [decision, note] = status === 'denied' ? [status, message] : ['approved', answer]
    const text = decisionText('request', decision, serviceOrderTitle(order), note)
    return [{ id, status, purseId, text, href: talkHref(npcId) }]
  })

export const trainingAnswers: Teller = ({ table, isOwn }) =>
  (table.journal.downtimeActivities?.requests ?? [])
    .filter(({ trainerId, status }) => isOwn(trainerId) && (status === 'approved' || status === 'denied'))
    .map(({ id, trainerId: purseId, status, topic, reviewNote }) => {
      const text = decisionText('training', status, topic, reviewNote)
      return { id, status, purseId, text, href: '/features/downtime' }
    })

const offerAnswers: Partial<Record<string, string>> = {
  accepted: 'accepted your offer',
  countered: 'wants more for your offer',
  refused: 'declined your offer',
  declined: 'declined your offer',
}

/** Offers to the world's people that went to the DM: what the rules decided was said at once. */
export const barterAnswers: Teller = ({ table, isOwn }) =>
  (table.journal.world?.npcBarter?.attempts ?? []).flatMap((attempt): Told[] => {
    const { id, purseId, npcId, status, revision, counterCopper, showReason, dmReason, give, ask } = attempt
    const answer = offerAnswers[status]
    // What follows a counter-offer is the player's own answer.
    const isPlayers = counterCopper !== undefined && status !== 'countered'
    if (!isOwn(purseId) || revision === 0 || !answer || isPlayers) return []
    const isOver = status === 'countered' && isCounterOver(table, attempt)
    const said = `${nameOf(table, npcId)} ${isOver ? 'wanted more for your offer, which has lapsed' : answer}`
    return [
      {
        id,
        status,
        purseId,
        npcId,
        text: showReason && dmReason ? `${said}: ${dmReason}` : said,
        lines: [dealText(give, ask)],
        // The party may have travelled on; at the trading table it still stands.
        href: findById(table.journal.world?.npcs ?? [], npcId) ? talkHref(npcId) : tradingHref,
      },
    ]
  })

/** Offers at the trading table: the other side decided, or asks for something else. */
export const tradeAnswers: Teller = ({ table, isOwn, speaksFor }) =>
  (table.journal.world?.trades ?? []).flatMap(({ id, revision, left, right, awaitingId, status }): Told[] => {
    const [own, other] = speaksFor(left.purseId) ? [left, right] : [right, left]
    const [purseId, otherId] = [own.purseId, other.purseId]
    if (!speaksFor(purseId) || speaksFor(otherId)) return []
    const isOffer = status === 'pending' && awaitingId === purseId
    const isDecided = awaitingId === otherId && (status === 'accepted' || status === 'declined')
    if (!isOffer && !isDecided) return []
    const about = isOwn(purseId) ? { purseId } : {}
    const lines = [isOffer ? dealText(other, own) : dealText(own, other)]
    const whom = isOwn(purseId) ? 'you' : nameOf(table, purseId)
    const text = `${nameOf(table, otherId)} ${isOffer ? `made ${whom} an offer` : `${status} your offer`}`
    const stays = isOffer && { stays: true as const }
    return [{ id: `${id}:${revision}`, status, ...about, text, lines, href: tradingHref, ...stays }]
  })

/**
 * The last thing that somebody said: to a character, or to whom of the world's people its player speaks for. What was bought
 * to hear was heard at once, or is told as a service.
 */
export const messageAnswers: Teller = ({ table, isOwn, speaksFor }) =>
  (table.journal.world?.conversations ?? []).flatMap((thread): Told[] => {
    const { npcId, purseId, messages } = thread
    const isAsked = speaksFor(npcId)
    const said = isAsked
      ? unanswered(thread).at(-1)
      : messages.findLast((message) => message.author === 'npc' && !isSold(message))
    if (!said || isOwn(purseId) === isAsked) return []
    const words = said.text.length > 80 ? `${cutText(said.text, 80).trimEnd()}…` : said.text
    const [who, npc] = [nameOf(table, purseId), nameOf(table, npcId)]
    const text = isAsked ? `${who} to ${npc}: “${words}”` : `${npc} said: “${words}”`
    const about = { npcId, href: threadHref(thread), ...(!isAsked && { purseId }) }
    // The DM may have been asked until now, while nobody sat here.
    const stays = isAsked && isAwaited(table, thread) && { stays: true as const }
    return [{ id: said.id, status: isAsked ? 'asked' : 'answered', text, ...about, ...stays }]
  })

export const favorAnswers: Teller = ({ table, isOwn }) =>
  (table.journal.factions ?? []).flatMap(({ id: factionId, name: faction, favorRequests = [] }) =>
    favorRequests.flatMap(({ id, characterId: purseId, name, status, reply, direct, secret }): Told[] => {
      // What was agreed at the table was never asked for here, but a secret is only read here.
      if (!isOwn(purseId) || (direct && !secret) || (status !== 'approved' && status !== 'declined')) return []
      const decision = `${status === 'approved' ? 'granted' : 'declined'} your request`
      const said = `${faction} ${direct ? 'told you a secret' : decision}: ${name}`
      const href = `/features/factions?faction=${encodeURIComponent(factionId)}`
      return [{ id, status, purseId, text: reply ? `${said} · ${reply}` : said, href }]
    }),
  )
