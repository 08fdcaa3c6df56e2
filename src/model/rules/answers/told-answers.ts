import { findById } from '../../base/index-of-id.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { PaymentRequest } from '../../records/journal/payment-request.ts'
import type { Journey } from '../../records/party/journey.ts'
import type { AskedKind, UnaskedKind } from '../review/review-request.ts'
import { decisionText, type Teller, type Told, toldReason } from './answer.ts'
import {
  barterAnswers,
  favorAnswers,
  messageAnswers,
  serviceAnswers,
  tradeAnswers,
  trainingAnswers,
} from './people-answers.ts'
import {
  boardingAnswers,
  heldUpAnswers,
  hireAnswers,
  jobAnswers,
  newsAnswers,
  readyAnswers,
  voyageAnswers,
  withdrawalAnswers,
} from './property-answers.ts'

const isDecided = ({ status }: { readonly status: string }) => status !== 'pending' && status !== 'withdrawn'

/** A proposal that ended without the DM's review was taken back. */
const isTakenBack = ({ status, frozen, reason }: Journey) => status === 'cancelled' && !frozen && !reason

const journeyAnswers: Teller = ({ table, isOwn }) =>
  (table.journal.world?.journeys ?? [])
    .filter((journey) => isOwn(journey.requestedBy) && journey.status !== 'proposed' && !isTakenBack(journey))
    .map(({ id, requestedBy: purseId, status, reason }) => {
      const text = decisionText('journey', status, toldReason(reason))
      return { id, status, purseId, text, href: '/maps' }
    })

const groupAnswers: Teller = ({ table, isOwn }) =>
  (table.journal.world?.groupRequests ?? [])
    .filter((request) => isOwn(request.purseId) && isDecided(request))
    .map(({ id, purseId, status, reason }) => {
      const text = decisionText('group’s move', status, toldReason(reason))
      return { id, status, purseId, text, href: '/party?section=characters' }
    })

/** Players ask for dozens of moves in an evening: of each token, only the last one still matters. */
const moveAnswers: Teller = ({ table, isOwn }) => {
  const own = (table.journal.world?.moveRequests ?? []).filter(({ purseId }) => isOwn(purseId))
  const latest = new Map(own.map((request) => [`${request.mapId}:${request.tokenId}`, request]))
  return [...latest.values()].filter(isDecided).map(({ id, purseId, mapId, toMapId, status, reason }) => {
    // What ended it says itself that it was cancelled.
    const text = status === 'cancelled' && reason ? `Your move: ${reason}` : decisionText('move', status, reason)
    return { id, status, purseId, text, href: `/maps?map=${encodeURIComponent(toMapId ?? mapId)}` }
  })
}

/**
 * Leaving the party for another place: the DM decides, or the others' votes do. Reasons are written for everybody, as in
 * "Ana stays with the party: the vote tied.": whoever asked reads only why.
 */
const zoneAnswers: Teller = ({ table, isOwn }) =>
  (table.journal.world?.zoneRequests ?? [])
    .filter(({ purseId, status }) => isOwn(purseId) && status !== 'open' && status !== 'withdrawn')
    .map(({ id, purseId, status, reason }) => {
      const why = reason?.replace(/^[^:]+: /, '')
      const said = status === 'applied' ? 'You went your own way' : 'You stay with the party'
      const text =
        status === 'cancelled' || status === 'not-needed'
          ? decisionText('request to leave the party', 'cancelled', why)
          : [said, why].filter(Boolean).join(': ')
      return { id, status, purseId, text, href: '/maps' }
    })

type Money = Pick<PaymentRequest, 'id' | 'purseId' | 'askedBy' | 'status' | 'note'>

/** Of what somebody asked for the party's fund, the others who spend from it asked nothing. */
const answersOf = (requests: readonly Money[], isOwn: (purseId: string) => boolean) =>
  requests.flatMap(({ id, purseId: payerId, askedBy: purseId = payerId, status, note }): Told[] => {
    if (status === 'pending' || !isOwn(purseId)) return []
    return [{ id, status, purseId, text: decisionText('request', status, note), href: '/features/bank' }]
  })

const paymentAnswers: Teller = ({ table, isOwn }) => answersOf(table.journal.requests, isOwn)

const loanAnswers: Teller = ({ table, isOwn }) => answersOf(table.loans, isOwn)

/** What fell due and couldn't be paid, for as long as it is owed: the next coins go there. Properties tell of their own. */
const owedAnswers: Teller = ({ table: { purses, journal }, isOwn }) => {
  const { rules = [], loans = [] } = journal.finance ?? {}
  const debts = [
    ...rules.filter(({ estateOperation }) => !estateOperation).map((rule) => ({ ...rule, owed: rule.arrears })),
    ...loans.map((loan) => ({ ...loan, owed: loan.due })),
  ]
  return debts
    .filter(({ owed, purseId }) => owed > 0 && isOwn(purseId))
    .map(({ id, name, purseId, owed }): Told => {
      const text = `${findById(purses, purseId)?.name ?? 'Your purse'} owes ${formatCopper(owed)}: ${name}`
      return { id: `${id}:owed`, status: 'owed', purseId, text, href: '/features/finances', stays: true }
    })
}

/** By the kinds of the review queue: whatever waits for the DM there is answered here. */
const tellers = {
  payment: paymentAnswers,
  loan: loanAnswers,
  owed: owedAnswers,
  journey: journeyAnswers,
  service: serviceAnswers,
  group: groupAnswers,
  move: moveAnswers,
  zone: zoneAnswers,
  training: trainingAnswers,
  hire: hireAnswers,
  job: jobAnswers,
  withdrawal: withdrawalAnswers,
  delivery: heldUpAnswers('delivery'),
  order: heldUpAnswers('order'),
  letter: heldUpAnswers('letter'),
  'held-work': heldUpAnswers('held-work'),
  'held-voyage': heldUpAnswers('held-voyage'),
  dues: heldUpAnswers('dues'),
  boarding: boardingAnswers,
  voyage: voyageAnswers,
  barter: barterAnswers,
  trade: tradeAnswers,
  message: messageAnswers,
  favor: favorAnswers,
  ready: readyAnswers,
  /** Of the treasure pool, too. */
  news: newsAnswers,
} satisfies Record<Exclude<AskedKind | UnaskedKind, 'pool' | 'setup'>, Teller> & Record<string, Teller>

type AnswerKind = keyof typeof tellers

export const answerKinds = Object.keys(tellers) as readonly AnswerKind[]

interface Answer extends Told {
  kind: AnswerKind
}

/** All that came of what the players of these characters asked for, as their own copy of the campaign tells it. */
export function toldAnswers(table: CampaignTable, purseIds: readonly string[]): Answer[] {
  const isOwn = (purseId: string) => purseIds.includes(purseId)
  const lent = (table.journal.world?.npcs ?? []).filter((npc) => isOwn(npc.controllerPurseId ?? ''))
  const source = { table, isOwn, speaksFor: (id: string) => isOwn(id) || findById(lent, id) !== undefined }
  return answerKinds.flatMap((kind) => tellers[kind](source).map((told) => ({ kind, ...told })))
}
