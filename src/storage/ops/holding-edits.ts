import { findById } from '#model/base/index-of-id.ts'
import { cutText, piecesText } from '#model/base/text.ts'
import { must, refuse } from '#model/base/refusal.ts'
import type { CommandContext } from '#model/commands/command-context.ts'
import { tellOwners, writePropertyNews } from '#model/commands/write-news.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { assertPropertyTransferable, removePropertyRecords } from '#model/rules/estates/property-transfer.ts'
import { attunementError } from '#model/rules/items/attunement.ts'
import { itemDetailsError, usesError } from '#model/rules/items/item-details.ts'
import { assertItemMovable } from '#model/rules/items/item-movable.ts'
import { toldHolding, toldName } from '#model/rules/items/told-holding.ts'
import { assertPoolable } from '#model/rules/treasure/loot-pool.ts'
import type { CampaignEdit } from '../rules/apply-edit.ts'
import { putRecord } from '../rules/put-record.ts'
import { withEdited } from '../rules/with-edited.ts'

const gone = 'This item is no longer in the inventory. Nothing was saved.'

/** What players write in their items, too. */
const written = ['name', 'category', 'notes'] as const

/**
 * Keeps an item or a property as the DM's form has it, or adds it. `shown` is what the form began with: then only what
 * the form changed is written, and what was sold or used up meanwhile doesn't come back.
 */
export function saveHolding(input: Holding, shown?: Holding): CampaignEdit {
  return (context) => {
    const stored = context.before.holdings.find(({ id }) => id === input.id)
    const edited = shown ? withEdited(stored ?? refuse(gone), input, shown, written) : input
    assertSound(edited)
    if (stored) assertMayChange(stored, edited)
    const holding = withUsesLeft(withAttunement(withPoolMark(edited, stored), stored), stored)
    const isPooled = !stored && holding.pool !== undefined
    if (isPooled) assertPoolable(context.before, holding)
    const fault = attunementError(holding)
    if (fault) refuse(fault)
    if (stored?.kind === 'property' && (holding.kind !== 'property' || holding.purseId !== stored.purseId))
      assertPropertyTransferable(context.before, stored.id)
    putRecord(context, 'holdings', holding)

    const { name } = toldHolding(holding)
    const { purseId, quantity, pool, unidentified } = holding
    // What came into the pool is news of its own.
    if (!stored && !isPooled) tellOfGoods(context, holding, 'Got')
    context.writeEvent({
      purseId,
      ...(isPooled && pool
        ? {
            summary: `Put in the treasure pool: ${name} × ${quantity}`,
            lootPool: { holdingId: holding.id, name: cutText(name, 200), quantity, pooled: true, source: pool.source },
          }
        : {
            summary: `Recorded holding: ${name} ×${quantity}`,
            // What waits in the pool is nobody's yet.
            ...(!pool && { byHand: handed(holding, quantity - (stored?.quantity ?? 0)) }),
          }),
    })
    if (!stored && unidentified)
      context.writeEvent({
        summary: `Added unidentified: ${holding.name} (players see ${unidentified.name})`,
        purseId,
        dmOnly: true,
      })
  }
}

export function removeHolding(holdingId: string): CampaignEdit {
  return (context) => {
    const stored = context.before.holdings.find(({ id }) => id === holdingId)
    if (!stored) return
    assertItemMovable(stored, true)
    const { purseId, kind } = stored
    const { name } = toldHolding(stored)
    if (kind === 'property') {
      assertPropertyTransferable(context.before, holdingId)
      removePropertyRecords(context.draft, holdingId)
      writePropertyNews(context, { propertyId: holdingId, ownerIds: [purseId] }, { text: `${name} is gone for good` })
    } else tellOfGoods(context, stored, 'Lost')
    context.remove('holdings', holdingId)
    context.writeEvent({ summary: `Removed holding: ${name}`, purseId, byHand: handed(stored, -stored.quantity) })
  }
}

const handed = (holding: Holding, quantity: number) => ({
  holdingId: holding.id,
  name: cutText(toldName(holding), 200),
  quantity,
})

/** Nobody notices by themselves what the DM puts into a bag, or takes out of it. */
function tellOfGoods(context: CommandContext, holding: Holding, what: 'Got' | 'Lost'): void {
  const { purseId, quantity } = holding
  const owner = findById(context.before.purses, purseId)
  const lines = [`${what} ${piecesText(quantity, toldName(holding))}`]
  if (owner) tellOwners(context, purseId, `The DM changed what ${owner.name} has`, { goods: true, lines })
}

function assertSound(holding: Holding): void {
  const { quantity, unitCopper, unidentified, kind } = holding
  must(
    Number.isInteger(quantity) && quantity >= 1 && Number.isSafeInteger(unitCopper) && unitCopper >= 0,
    'Enter a valid quantity and value.',
  )
  const fault = usesError(holding)
  if (fault) refuse(fault)
  if (!unidentified) return
  must(kind === 'item' && !holding.deed && !holding.property && !holding.service, 'Only an item can be unidentified.')
  const coverFault = itemDetailsError('item', { unidentified })
  if (coverFault) refuse(coverFault)
}

/** What lies in a store or a workshop is counted there, and what lies in the pool waits for its division. */
function assertMayChange(stored: Holding, { purseId, quantity, kind, equipped, custody, reservedFor }: Holding): void {
  if (stored.custody || stored.reservedFor)
    must(
      purseId === stored.purseId &&
        quantity === stored.quantity &&
        kind === stored.kind &&
        reservedFor === stored.reservedFor &&
        custody?.kind === stored.custody?.kind &&
        custody?.propertyId === stored.custody?.propertyId &&
        custody?.shipmentId === stored.custody?.shipmentId &&
        !equipped,
      'Move stored goods or release project reservations through Property management before changing their inventory identity.',
    )
  if (stored.pool)
    must(
      purseId === stored.purseId && !equipped,
      'This item is in the treasure pool. The DM resolves it from Review Inbox, or takes it out of the pool first.',
    )
}

function withPoolMark({ pool, ...holding }: Holding, stored: Holding | undefined): Holding {
  must(!stored || stored.pool || !pool, 'Use Put in the treasure pool to pool an existing item.')
  const mark = stored?.pool ?? pool
  return mark ? { ...holding, pool: mark } : holding
}

/** What is used up and recharged has receipts of its own: a form that was open meanwhile counts nothing back. */
function withUsesLeft(holding: Holding, stored: Holding | undefined): Holding {
  if (!holding.uses || !stored?.uses) return holding
  return { ...holding, uses: { ...holding.uses, current: Math.min(stored.uses.current, holding.uses.max) } }
}

/** Saving never attunes; an item that stays with its character stays attuned. */
function withAttunement({ attuned: _, ...holding }: Holding, stored: Holding | undefined): Holding {
  const stays =
    stored?.attuned && stored.kind === 'item' && holding.kind === 'item' && holding.purseId === stored.purseId
  if (!stays) return holding
  const text = holding.requiresAttunement ?? stored.requiresAttunement
  return { ...holding, attuned: true, ...(text !== undefined && { requiresAttunement: text }) }
}
