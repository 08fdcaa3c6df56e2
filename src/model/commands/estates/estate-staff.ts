import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { type EstateStaff, estateStaffSchema } from '../../records/estates/estate-staff.ts'
import { syncEstateFinanceRules } from '../../rules/estates/estate-schedules.ts'
import { addInPlaceOfClosed } from '../../rules/estates/list-room.ts'
import { isUnpaid } from '../../rules/estates/operating-readiness.ts'
import { isDirectoryVisible } from '../../view/player-view.ts'
import { writePropertyNews } from '../write-news.ts'
import { defineEstateCommand, type EstateCommandWork, putRecord, usableProperty } from './define-estate-command.ts'

/** Somebody is hired, or works on other terms. Players propose, the DM decides. */
export const estateStaff = defineEstateCommand({
  kind: 'estate-staff',
  forPlayers: true,
  event: 'request',
  schema: z.object({ staff: estateStaffSchema, before: estateStaffSchema.nullable() }),
  propertyOf: ({ staff }) => staff.propertyId,
  describe: ({ staff }) => `Property staff: ${staff.name}`,
  terms: 'This staff contract changed. Reload before saving.',
  saves: 'staff',
  run(work, { staff, before }) {
    const { context, draft, operations, day } = work
    const isDm = context.actor.role === 'dm'
    const { id: propertyId, name: workplace, purseId: ownerId } = usableProperty(work, staff.propertyId)
    const stored = operations.staff.find(({ id }) => id === staff.id)
    must(!stored || stored.propertyId === staff.propertyId, 'A staff contract stays with its original property.')
    must(isDm || isProposal(staff, stored, day), 'Submit a proposed hire for DM review.')
    // What a manager has spent since then is merged.
    must(
      !stored || (before ?? stored).budgetSpentCopper === staff.budgetSpentCopper,
      'Budget spending is recorded by approved operations and cannot be overwritten.',
    )
    // Whoever was deleted since can still be dismissed.
    must(
      !staff.npcId || staff.npcId === stored?.npcId || isKnownNpc(work, staff.npcId),
      'Choose an existing NPC for this optional staff link.',
    )
    const contract = { ...staff, budgetStartDay: stored?.budgetStartDay ?? day }
    const rules = draft.journal.finance?.rules ?? []
    if (stored) putRecord(operations.staff, contract)
    else addInPlaceOfClosed(operations, 'staff', contract, ({ id }) => isUnpaid(rules, id))
    if (stored?.status === 'proposed' && staff.status === 'dismissed')
      writePropertyNews(
        context,
        { propertyId, ownerIds: [ownerId] },
        { text: `${staff.name} won’t be hired at ${workplace}` },
      )
    // A proposal changes no wages, and a player's copy lacks those that others pay.
    if (isDm) syncEstateFinanceRules(work)
    return stored
  },
})

function isProposal(staff: EstateStaff, stored: EstateStaff | undefined, today: number): boolean {
  const { status, budgetSpentCopper, budgetStartDay } = staff
  const isOpen = status === 'proposed' && (!stored || stored.status === 'proposed')
  // Days may have passed since it was written: the contract begins with the day on which it arrives.
  return isOpen && budgetSpentCopper === 0 && budgetStartDay <= today
}

function isKnownNpc({ context }: EstateCommandWork, purseId: string): boolean {
  const { before, actor, options } = context
  return context.isNpc(purseId) && isDirectoryVisible(before, actor, purseId, options.preview)
}
