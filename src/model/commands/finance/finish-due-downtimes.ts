import { derivedId } from '../../base/derived-id.ts'
import type { FinanceState } from '../../records/finance/finance-state.ts'
import { mainGroupId } from '../../records/party/party-group.ts'
import { activeGroupId } from '../../rules/party/party-groups.ts'
import type { CommandContext } from '../command-context.ts'

const minutesOfDay = 1440

/** Brings back those whose time away is over, now that the campaign's clock moved on. */
export function finishDueDowntimes(context: CommandContext, { day, minuteOfDay = 0 }: FinanceState): void {
  const now = day * minutesOfDay + minuteOfDay
  const world = context.draft.journal.world
  for (const position of world?.characterPositions ?? []) {
    const { downtime, purseId } = position
    if (!downtime || downtime.finishMinute > now) continue
    const { id, name, returnInParty, returnLocationId, returnGroupId } = downtime
    position.inParty = returnInParty
    position.locationId = returnLocationId
    delete position.downtime
    const groupId = activeGroupId(context.before, returnGroupId)
    if (returnInParty && groupId !== mainGroupId) position.groupId = groupId
    const purse = context.find('purses', purseId)
    if (purse?.control === 'npc' || world?.npcs.some((npc) => npc.id === purseId)) {
      const npc = world?.npcs.find((candidate) => candidate.id === purseId)
      if (purse) purse.nonParty = !returnInParty
      if (npc && returnLocationId !== null) npc.locationId = returnLocationId
    }
    context.writeEvent({
      id: derivedId(id, '-finished'),
      purseId,
      dmOnly: true,
      summary: `${purse?.name}: completed ${name}; previous placement restored.`,
    })
  }
}
