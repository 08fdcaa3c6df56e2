/*
 * Shows the providers tied to one shop as cards and gives the DM a folded form for adding another.
 * The ledger hooks supply the table, which holds the providers, and the seat, which decides
 * whether the DM's parts are drawn. The payer's id goes on to the cards as their purse.
 */
import { useSeat, useTable } from '#ledger/use-ledger.ts'
import { readServices } from '#model/records/places/services-state.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { ServiceProviderCard } from './provider-card.tsx'
import './services.css'

const AddProviderForm = lazyPart(async () => (await import('./add-provider-form.tsx')).AddProviderForm, 'Loading…')

/** What people at a shop do for money. It is ordered in conversation with them. */
export function ServiceProvidersSection({ shop, payerId }: { shop: Shop; payerId: string }) {
  const table = useTable()
  const isDm = useSeat().role === 'dm'
  const providers = readServices(table?.journal.services).providers.filter(({ shopId }) => shopId === shop.id)
  useAddressed('services')
  // A player gets no empty section, but the DM does, because the form for the first provider is
  // inside it. The hooks stand above this return since React needs them to run in the same order
  // on every render.
  if (!table || (providers.length === 0 && !isDm)) return null
  return (
    <section id="services" aria-label="Services at this shop" className="services">
      <h2 className="heading">Services</h2>
      <p className="small hint">
        Spellcasting, commissions and rooms are ordered in conversation with the NPC who provides them, so they must be
        here. Effects are recorded only: the DM updates character sheets.
      </p>
      {providers.map((provider) => (
        <ServiceProviderCard key={provider.id} provider={provider} table={table} purseId={payerId} dm={isDm} />
      ))}
      {isDm && (
        <FoldSection title="Add a service provider" hint="An inn, a temple, a workshop, a courier…">
          <AddProviderForm shop={shop} table={table} />
        </FoldSection>
      )}
    </section>
  )
}
