import { findById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { LoanTerms } from '../../records/finance/finance-loan.ts'
import type { ServiceProvider } from '../../records/places/service-provider.ts'
import { readServices } from '../../records/places/services-state.ts'
import { readWorld } from '../../records/world/world-state.ts'

/** Begins the reason of a loan that is asked for at a bank: the DM's desk finds the bank's terms by it. */
export function loanRequestNote({ name }: Pick<ServiceProvider, 'name'>, bankerName: string): string {
  return `Loan from ${name} (${bankerName}). `
}

/** Who works at a bank, as the reasons of its loans name them. */
export function bankerNameOf({ journal }: Pick<CampaignTable, 'journal'>, { npcId }: ServiceProvider): string {
  return findById(readWorld(journal.world).npcs, npcId)?.name ?? ''
}

/** The bank that the reason of a loan names. */
export function bankProviderForLoan(table: CampaignTable, note: string): ServiceProvider | undefined {
  return readServices(table.journal.services).providers.find(
    (provider) =>
      provider.kind === 'bank' && note.startsWith(loanRequestNote(provider, bankerNameOf(table, provider)).trim()),
  )
}

/** What the bank lends at, if the reason of a loan names one that says so: the DM may still change it. */
export function bankTermsFor(
  table: CampaignTable,
  note: string,
): Partial<Pick<LoanTerms, 'rateBps' | 'periodDays' | 'compound'>> {
  const loan = bankProviderForLoan(table, note)?.link?.loan
  return loan ? { rateBps: loan.rateBps, periodDays: loan.periodDays, compound: loan.compound } : {}
}
