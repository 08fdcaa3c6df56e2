/*
 * Handles rent from tenancies and the debts that a property's wages and upkeep have left behind.
 * Saving a tenancy stores the record first and then lets syncEstateFinanceRules bring the finance
 * schedules in line with it. Paying arrears works on such a schedule directly: it takes the money
 * from the owing purse and lowers the debt kept on the rule.
 */
import { formatCopper } from '../../base/money/money-text.ts'
import { findById } from '../../base/index-of-id.ts'
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { propertyRentalSchema } from '../../records/estates/property-rental.ts'
import { copper, id } from '../../records/fields.ts'
import type { FinanceRule } from '../../records/finance/finance-rule.ts'
import { syncEstateFinanceRules } from '../../rules/estates/estate-schedules.ts'
import { payFromAccount } from '../../rules/estates/pay-from-account.ts'
import { siteCapabilities } from '../../rules/estates/property-storage.ts'
import { samePayment } from '../terms.ts'
import { assertOwnAccount, defineEstateCommand, existingProperty } from './define-estate-command.ts'

/** The DM lets a property, or ends a tenancy. */
export const estateRent = defineEstateCommand({
  kind: 'estate-rent',
  schema: z.object({ rental: propertyRentalSchema, before: propertyRentalSchema.nullable() }),
  propertyOf: ({ rental }) => rental.propertyId,
  describe: () => 'Change a tenancy',
  terms: 'This tenancy changed. Reload before saving.',
  saves: 'rental',
  run(work, { rental }) {
    const { draft, operations } = work
    const { id: propertyId } = existingProperty(work, rental.propertyId)
    const site = operations.sites.find((candidate) => candidate.propertyId === propertyId)
    // A tenancy still ends where the DM has made something else of the place.
    const isAble = site && (!rental.active || siteCapabilities(operations, site).has('rental'))
    must(isAble, 'Enable a rental-capable property template first.')
    const index = operations.rentals.findIndex((candidate) => candidate.propertyId === propertyId)
    // Rules with an `estateOperation` are left out because the tenancy's own rent is one of them.
    // Otherwise changing a tenancy that already runs would be refused on account of itself.
    const earnsAlready = draft.journal.finance?.rules.some(
      ({ holdingId, kind, active, estateOperation }) =>
        holdingId === propertyId && kind === 'income' && active && !estateOperation,
    )
    must(
      !rental.active || !earnsAlready,
      'Pause the existing property income schedule before activating rent so it is not counted twice.',
    )
    // An index of -1 means that the property has no tenancy yet, and the new one goes to the end.
    // Otherwise it takes the old one's place, so a property keeps a single entry.
    operations.rentals[index < 0 ? operations.rentals.length : index] = rental
    syncEstateFinanceRules(work)
    // With an index of -1 this is undefined, which stands for no former tenancy.
    return work.stored.rentals[index]
  },
})

/** Somebody pays wages or upkeep that a property still owes. */
export const estateArrears = defineEstateCommand({
  kind: 'estate-arrears',
  forPlayers: true,
  ringsCoins: true,
  schema: z.object({ ruleId: id, copper: copper.min(1) }),
  // The rule's holding is the property, so an unknown rule leads to none.
  propertyOf: ({ ruleId }, { finance }) => finance?.rules.find((rule) => rule.id === ruleId)?.holdingId,
  describe: ({ copper: amount }) => `Pay ${formatCopper(amount)} that a property owes`,
  alike(table, { id: commandId, ruleId, copper: amount }) {
    const rule = findById(table.journal.finance?.rules ?? [], ruleId)
    // The amount is negated because the ledger writes a payment as a loss: paying 15 is looked for
    // as -15.
    return rule && samePayment(table, { ...arrearsOf(rule), id: commandId, copper: -amount })
  },
  run(work, { id: commandId, ruleId, copper: amount }) {
    const { context, draft } = work
    const rule = draft.journal.finance?.rules.find((candidate) => candidate.id === ruleId)
    // First whose it is: a player isn't told whether others owe anything.
    if (rule || context.actor.role === 'player') assertOwnAccount(work, rule?.purseId ?? '')
    // Ordinary finance rules have no `estateOperation` and can't be paid off here. Of 20 owed, 20
    // may be paid but not 21.
    must(rule?.estateOperation && amount <= rule.arrears, 'Payment exceeds the recorded property arrears.')
    payFromAccount(work, { ...arrearsOf(rule), id: commandId, copper: amount })
    rule.arrears -= amount
  },
})

/**
 * Used for the payment and for the search for one like it, so that purse, summary and debt agree
 * in both.
 */
const arrearsOf = ({ id: owedFor, purseId, name }: FinanceRule) => ({
  purseId,
  summary: `Property arrears: ${name}`,
  owedFor,
})
