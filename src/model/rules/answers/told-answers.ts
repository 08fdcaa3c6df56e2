import { findById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { AskedKind, UnaskedKind } from '../review/review-request.ts'
import type { Teller, Told } from './answer.ts'
import { loanAnswers, owedAnswers, paymentAnswers } from './money-answers.ts'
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
import { groupAnswers, journeyAnswers, moveAnswers, zoneAnswers } from './travel-answers.ts'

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
