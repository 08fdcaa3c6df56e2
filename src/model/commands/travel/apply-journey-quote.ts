/*
 * Carries out a journey quote that was reckoned elsewhere: it posts the costs, moves the group,
 * brings the journey up to date and tells of it in one session event. The journey is looked up in
 * the table before the command, while the changes go into the draft. Costs come first, since they
 * are due even when the travellers get no further; in that case only the event follows.
 */
import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import { must, refuse } from '../../base/refusal.ts'
import type { DowntimeReceipt } from '../../records/finance/downtime-receipt.ts'
import type { JourneyQuote } from '../../records/party/journey-quote.ts'
import type { Journey } from '../../records/party/journey.ts'
import { mainGroupId } from '../../records/party/party-group.ts'
import { groupBadge } from '../../rules/party/group-badge.ts'
import { activeGroups } from '../../rules/party/party-groups.ts'
import { coachFareLineId } from '../../rules/travel/coach-fare.ts'
import { journeyGroupId, journeyPlanName, journeysOf } from '../../rules/travel/journeys.ts'
import { journeyCostLabels } from '../../rules/travel/quote-journey.ts'
import type { CommandContext } from '../command-context.ts'
import { postFinanceMovement } from '../finance/post-finance-movement.ts'
import { setGroupPosition } from '../groups/set-group-location.ts'
import { completeCoachOrder } from './coach-order.ts'

/**
 * Takes the travellers along a stretch of their way, and charges what it costs. `suffix` tells further journeys apart: the
 * days may be called after the first one's destination.
 */
export function applyJourneyQuote(
  context: CommandContext,
  quote: JourneyQuote,
  { id, name: daysName }: Pick<DowntimeReceipt, 'id' | 'name'>,
  suffix = '',
): void {
  const { before, draft, now } = context
  const journey = findById(journeysOf(before), quote.journeyId)
  if (journey?.status !== 'planned' && journey?.status !== 'active')
    return refuse('This journey is not waiting to travel.')
  // What the DM calls the days may have nothing to do with it.
  const name = journeyPlanName(before, journey)
  // The first journey's lines carry the name of the days, further ones their own, as the days may
  // be called after another destination.
  chargeLines(context, journey, quote, { id, name: suffix ? name : daysName, suffix })

  const groupId = journeyGroupId(journey)
  const group = groupId === mainGroupId ? undefined : groupBadge(before, groupId)
  const tell = (text: string) =>
    context.writeEvent({
      id: derivedId(id, `-journey${suffix}`),
      kind: 'session',
      progressOf: journey.id,
      summary: `${group ? `${group.name}: ` : ''}${text}`,
      ...(group?.hidden && { dmOnly: true }),
    })
  // The share is that of the whole route, not of this stretch: 300 of 480 minutes are 62.5, told
  // as 63%.
  const share = Math.round((quote.toMinutes / quote.durationMinutes) * 100)
  const held = quote.held ? ' · waiting on the road until the journey is paid for' : ''
  // Without progress the position, the status and the list of downtimes stay as they were, so a
  // planned journey is still planned.
  if (quote.toMinutes === quote.fromMinutes) return tell(`${name} · ${share}% of the route${held}`)
  must(
    groupId === mainGroupId || findById(activeGroups(before), groupId),
    "This journey's group merged. Stop the journey first.",
  )
  setGroupPosition(context, groupId, quote.position)
  // The journey found above belongs to the table before the command, so the draft's own entry has
  // to be looked up for the change.
  const travelling = draft.journal.world?.journeys?.find((candidate) => candidate.id === journey.id)
  if (travelling)
    Object.assign(travelling, {
      status: quote.arrived ? 'arrived' : 'active',
      decidedAt: journey.decidedAt ?? now,
      elapsedMinutes: quote.toMinutes,
      downtimeIds: [...journey.downtimeIds, id],
    } satisfies Partial<Journey>)

  // Arriving only sets the status and the text; moving in is left to the DM.
  const waiting = quote.arrived ? ` · arrived; waiting for the DM to move the ${group ? 'group' : 'party'} in` : held
  // The status is still the one from before the command, so the first stretch is told as a
  // departure although the draft already says active.
  tell(`${journey.status === 'planned' ? 'Departed' : 'Travelled'}: ${name} · ${share}% of the route${waiting}`)
}

function chargeLines(
  context: CommandContext,
  { costs: { fare } }: Journey,
  { lines }: JourneyQuote,
  { id, name, suffix }: { id: string; name: string; suffix: string },
): void {
  for (const { kind, purseId, quantity, unitCopper, copper } of lines) {
    const isFare = kind === 'fare' && fare !== undefined
    // The fare's id comes from its coach order alone, whichever days pay it. The other costs take
    // theirs from the days, the suffix and the kind, so two journeys in the same days don't clash.
    postFinanceMovement(context, {
      id: isFare ? coachFareLineId(fare.orderId) : derivedId(id, `:journey${suffix}:${kind}`),
      purseId,
      copper: -copper,
      text: isFare
        ? `${name}: coach fare`
        : `${name}: ${journeyCostLabels[kind]} (${quantity} × ${formatCopper(unitCopper)})`,
    })
    if (isFare) completeCoachOrder(context, fare.orderId)
  }
}
