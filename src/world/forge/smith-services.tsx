/*
 * Puts together the forge section of a shop page from the blacksmith records in the table's
 * journal. It picks out the shop's profile and orders, then shows the DM's settings, the order
 * form and the list of commissions. Profile and orders are independent: orders stay visible
 * without a profile, and a profile without orders still takes new ones. The order form remains
 * mounted but hidden while the smith is unavailable.
 */
import { useSeat, useTable } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { readBlacksmith } from '#model/records/smithing/blacksmith-state.ts'
import type { SmithProfile } from '#model/records/smithing/smith-profile.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { smithUnavailableReason } from '#model/rules/smithing/smith-unavailable-reason.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { SmithCommissionCard } from './commission-card.tsx'
import './forge.css'

/**
 * Both forms are loaded on demand, so a shop page without a forge doesn't have to fetch them. The
 * text is what the visitor reads in the meantime.
 */
const SmithOrderForm = lazyPart(async () => (await import('./order-form.tsx')).SmithOrderForm, 'Opening the forge…')
const ForgeSetup = lazyPart(async () => (await import('./forge-setup.tsx')).ForgeSetup, 'Opening the forge…')

interface SmithServicesProps {
  shop: Shop
  payerId: string
}

/** The forge of a shop: what can be ordered there, what is being made, and the DM's settings. */
export function SmithServices({ shop, payerId }: SmithServicesProps) {
  const dm = useSeat().role === 'dm'
  const table = useTable()
  // The table may still be missing at this point, hence the optional access. The check for it
  // comes further down.
  const { profiles, orders } = readBlacksmith(table?.journal.blacksmith)
  const profile = profiles.find(({ shopId }) => shopId === shop.id)
  // Compared by the shop in the order's terms, so an order doesn't depend on the profile still
  // being there.
  const here = orders.filter(({ terms }) => terms.shopId === shop.id)
  // Nothing is shown without a table. Otherwise one of three reasons is enough: a profile, an
  // order, or the smith category. A shop of another category with one old order thus keeps its
  // section, and a new smithy shows it before anything is set up.
  if (!table || (!profile && here.length === 0 && shop.category !== 'smith')) return null
  return (
    <section id="forge" aria-label="Blacksmith services" className="forge scroll-mt-24">
      <Addressed />
      <h2 className="heading">Blacksmith services</h2>
      <p className="small hint">
        Commission a unique weapon or armor. Work advances through DM-approved downtime; completed items wait here for
        collection.
      </p>
      {dm && (
        <FoldSection title="Configure blacksmith services" hint="Its smith, prices, materials and enchantments.">
          <ForgeSetup table={table} shop={shop} profile={profile} />
        </FoldSection>
      )}
      {profile ? (
        <Commissions key={shop.id} table={table} profile={profile} payerId={payerId} />
      ) : (
        <p>The DM has not configured commissions for this forge.</p>
      )}
      {dm && <ArrowLink href="/features/npcs">People & NPCs · enable smith services</ArrowLink>}
      <h3 className="subheading">Commission orders</h3>
      {here.length === 0 && <p className="hint">No commissions yet.</p>}
      <div className="forge-commissions">
        {here.map((order) => (
          <SmithCommissionCard key={order.id} order={order} table={table} dm={dm} />
        ))}
      </div>
    </section>
  )
}

/** Questions and links that are about the forge lead to it. */
function Addressed() {
  // A component of its own because hooks can't be called conditionally: placed inside the section,
  // it runs only when the section is really on the page and not when SmithServices returns null.
  useAddressed('forge')
  return null
}

/**
 * The parent keys this component by shop id, so moving to another shop mounts it afresh and no
 * review or message from the former forge stays behind.
 */
interface CommissionsProps {
  table: CampaignTable
  profile: SmithProfile
  payerId: string
}

/** Who works here, and what can be ordered. */
function Commissions({ table, profile, payerId }: CommissionsProps) {
  const { npcId, skill, magicalForge, quality, items } = profile
  // The profile stores only an id. If that person isn't among the world's people, a general word
  // takes the place of the name.
  const maker = findById(readWorld(table.journal.world).npcs, npcId)?.name ?? 'Blacksmith'
  // An empty string means that commissions can be taken. Any other text is shown as the reason and
  // hides the design section.
  const unavailable = smithUnavailableReason(table, profile, payerId)
  return (
    <>
      <p>
        <strong>
          {maker} · {skill} · {magicalForge ? 'Magical forge' : 'Ordinary forge'}
        </strong>
        <span className="small hint block">{quality}</span>
      </p>
      {unavailable && (
        <p role="status" className="banner">
          {unavailable}
        </p>
      )}
      {/* It stays on the page: a shop that closes for an hour takes no half-finished design away. */}
      <div hidden={unavailable !== ''}>
        <FoldSection title="Design a custom item" hint={items.map(({ name }) => name).join(', ')}>
          <SmithOrderForm table={table} profile={profile} purseId={payerId} />
        </FoldSection>
      </div>
    </>
  )
}
