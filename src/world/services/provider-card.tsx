/*
 * Shows one provider at a shop: who it is, what can be ordered, what stands in the way, the orders
 * and, for the DM, the settings. Link kinds get a summary from ProviderLinkSummary, the others a
 * row for each approved offer. What stands in the way is told twice over: a player reads the
 * reason, while the DM gets SetUpNotice, often with a button that mends it. The card keeps no
 * state; it works out what it shows from the provider and the table at each render, and its
 * buttons send commands.
 */
import { clsx } from 'clsx'
import { Lock } from 'lucide-react'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf, periodText } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Npc } from '#model/records/npcs/npc.ts'
import { isLinkProviderKind } from '#model/records/places/service-kinds.ts'
import type { ServiceOffer } from '#model/records/places/service-offer.ts'
import type { ServiceProvider } from '#model/records/places/service-provider.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { isPartyNowhere } from '#model/rules/party/party-groups.ts'
import { postLeaves } from '#model/rules/services/letters.ts'
import { npcPresentAt } from '#model/rules/services/presence.ts'
import { offerSettlementReason, providerSettlement } from '#model/rules/services/provider-settlement.ts'
import { serviceKindLabels, serviceProviderLabel, wageLabel } from '#model/rules/services/service-labels.ts'
import { approvedOffers } from '#model/rules/services/service-offers.ts'
import { serviceUnavailableReason } from '#model/rules/services/unavailable.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { WorldActionButton } from '#shell/world-action-form.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { Person } from '#ui/icons/person.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'
import { columnsFor, Worth } from '#ui/money/worth.tsx'
import { serviceOfferFlags } from '../talk/services/offer-flags.tsx'
import { roomsPrice } from './rooms-price.ts'
import { RemoveForGood } from '../remove-for-good.tsx'
import { toggledKind } from './npc-service-permissions.tsx'
import { ProviderOrders } from './provider-orders.tsx'

/**
 * The editor is imported on demand because it is rendered for the DM alone, so a player's card
 * doesn't have to bring it along.
 */
const ProviderEditor = lazyPart(async () => (await import('./provider-editor.tsx')).ProviderEditor, 'Loading…')

interface ServiceProviderCardProps {
  provider: ServiceProvider
  table: CampaignTable
  /** Who would pay. */
  purseId: string
  /**
   * Adds the settings and SetUpNotice, and leaves out the reason that a player would read.
   */
  dm: boolean
}

/** What one person offers at a shop, and what was ordered there. */
export function ServiceProviderCard({ provider, table, purseId, dm }: ServiceProviderCardProps) {
  const { id, kind, npcId, description, settlement, paused, rumours = [] } = provider
  const label = serviceProviderLabel(provider)
  // The NPC may not be found. The card then goes on under "Unknown NPC", and SetUpNotice shows
  // nothing.
  const npc = findById(readWorld(table.journal.world).npcs, npcId)
  const npcName = npc?.name ?? 'Unknown NPC'
  const place = providerSettlement(table, provider)
  const title = `${label} · ${npcName}`
  // Drafts are left out for the DM as well; they aren't listed among the offers of the card.
  const offers = approvedOffers(provider)
  // An empty string means that nothing is shown. The DM gets it outright, because SetUpNotice
  // speaks to them, and for a player the reason is worked out for the purse that would pay.
  const obstacle = dm ? '' : serviceUnavailableReason(table, provider, purseId)
  // The coin columns are laid out for the dearest offer, so that the prices line up from row to
  // row: with 5, 200 and 1000 copper, 1000 decides. The leading 0 covers an empty list, where
  // Math.max would give -Infinity. Each offer is checked against the settlement by itself, so one
  // can be locked while the next is open. Rumours are part of the provider, which is why the
  // removal dialog counts them among what is lost.
  return (
    <article aria-label={title} className="service">
      <div className="service-head">
        <Person name={npcName} portrait={npc?.portrait} />
        <div>
          <h3 className="subheading">{title}</h3>
          <p className="small hint">
            {place.name} counts as a {place.kind}
            {settlement && ' (set by the DM)'}. {paused && `Not taking new orders: “${paused.reason}”`}
          </p>
        </div>
      </div>
      {description && <p className="max-w-168">{description}</p>}
      {isLinkProviderKind(kind) ? (
        <ProviderLinkSummary provider={provider} table={table} />
      ) : (
        <ul
          aria-label={`${label} offers`}
          className="service-offers"
          style={columnsFor(Math.max(0, ...offers.map(({ priceCopper }) => priceCopper)))}
        >
          {offers.map((offer) => (
            <OfferRow key={offer.key} offer={offer} locked={offerSettlementReason(table, provider, offer)} />
          ))}
        </ul>
      )}
      {rumours.length > 0 && (
        <p className="small">{countOf(rumours.length, 'rumour')} for sale. Ask in conversation.</p>
      )}
      {obstacle && (
        <p role="status" className="small hint">
          {obstacle}
        </p>
      )}
      {dm && <SetUpNotice provider={provider} table={table} npc={npc} />}
      <ArrowLink href={`/features/npcs?npc=${encodeURIComponent(npcId)}`} className="justify-self-start">
        Talk to {npcName}
      </ArrowLink>
      <ProviderOrders provider={provider} table={table} purseId={purseId} dm={dm} />
      {dm && (
        <FoldSection title={`Configure ${label}`}>
          <ProviderEditor provider={provider} table={table} />
          <Disclosure summary="Remove this service" variant="inline">
            <p className="small hint">Resolve open orders first. Order history is kept.</p>
            <RemoveForGood
              input={{ kind: 'service-provider', providerId: id, before: provider, provider: null }}
              label="Remove service provider"
              title={`Remove ${label}?`}
              also={['its terms and prices', ...(rumours.length > 0 ? [countOf(rumours.length, 'rumour')] : [])]}
            />
          </Disclosure>
        </FoldSection>
      )}
    </article>
  )
}

/** What a price is for, where neither a night nor the whole service is meant. */
const priceUnits: Partial<Record<ServiceOffer['time']['kind'], string>> = {
  delivery: 'A mile',
  coach: 'A mile for each passenger',
  training: 'A training day',
}

/**
 * `locked` is the reason itself, and empty when the offer is open. It takes the place of the
 * facts, so a locked row says why and not what the price is for.
 */
function OfferRow({ offer, locked }: { offer: ServiceOffer; locked: string }) {
  const { name, tiers, priceCopper, time } = offer
  // A time without an entry in priceUnits gives undefined, which is filtered out so that no
  // separator is left at the start.
  const facts = [priceUnits[time.kind], ...serviceOfferFlags(offer)].filter(Boolean)
  // Undefined when the offer has no tiers at all, but an empty array when none of them is offered.
  // The first shows the plain price, the second says that there are no rooms now.
  const rooms = tiers?.filter(({ offered }) => offered)
  return (
    <li className={clsx('list-line', locked && 'is-locked')}>
      <div>
        <p className="name">{name}</p>
        <p className="small hint">
          {locked && <Lock className="ico" aria-hidden />}
          {locked || facts.join(' · ')}
        </p>
      </div>
      {rooms ? (
        <span className="figure">{rooms.length > 0 ? roomsPrice(rooms) : 'No rooms now'}</span>
      ) : (
        <Worth copper={priceCopper} ruled />
      )}
    </li>
  )
}

interface SetUpNoticeProps {
  provider: ServiceProvider
  table: CampaignTable
  npc: Npc | undefined
}

/** What still keeps players from ordering, with the way to mend it. */
function SetUpNotice({ provider, table, npc }: SetUpNoticeProps) {
  // The checks go one by one and the first that fails is the only one shown: who speaks for the
  // NPC, whether the kind is permitted, whether the NPC is there, where a courier delivers, and
  // where the party is. Once one is mended, the next render brings up the next.
  const { kind, shopId, destinations } = provider
  const shop = findById(table.shops, shopId)
  // Without the NPC or the shop there is nobody to name and nothing that a button could change.
  if (!npc || !shop) return null
  const { services = [], name, controllerPurseId } = npc
  // Null means that no player's purse controls the NPC. The button sets just this field back and
  // sends the NPC as it was for `before`.
  if (controllerPurseId !== null) {
    return (
      <div className="banner">
        <p>Nobody can order: a player speaks for {name}.</p>
        <WorldActionButton input={{ kind: 'npc-save', before: npc, npc: { ...npc, controllerPurseId: null } }}>
          {`Speak for ${name} yourself`}
        </WorldActionButton>
      </div>
    )
  }
  if (services.includes(kind)) {
    // Being away and being unseen give the same answer here, so the text names both and no button
    // is offered.
    if (!npcPresentAt(table, npc.id, shop.locationId)) {
      return (
        <p className="banner">
          {name} isn't at {shop.name}, or players can't see them: nobody can order.
        </p>
      )
    }
    // Only a courier needs places to deliver to. If destinations are listed and still no letter
    // can leave, the text says "nowhere else", as the listed ones don't help.
    if (kind === 'courier' && !postLeaves(table, provider))
      return (
        <p className="banner">
          Nobody can send a letter yet: {name} delivers nowhere{destinations?.length ? ' else' : ''}. Add places under
          “Configure Courier”.
        </p>
      )
    // Nothing is left to report once the party is somewhere. A shop without a location ends here
    // too, because there would be no place to bring the party to. Past this line the party is
    // known to be nowhere, so `before: null` is true.
    if (!shop.locationId || !isPartyNowhere(table)) return null
    return (
      <div className="banner">
        <p>Nobody can order yet: the party is at no place.</p>
        <WorldActionButton input={{ kind: 'party-location', before: null, locationId: shop.locationId }}>
          {`Bring the party to ${shop.name}`}
        </WorldActionButton>
      </div>
    )
  }
  // Reached only when the kind is missing from the NPC's services. The button adds it through
  // toggledKind, which keeps the other kinds and the common order.
  const what = `${serviceKindLabels[kind].toLowerCase()} services`
  return (
    <div className="banner">
      <p>
        Nobody can order yet: {name} doesn't offer {what}.
      </p>
      <WorldActionButton
        input={{ kind: 'npc-save', before: npc, npc: { ...npc, services: toggledKind(services, kind, true) } }}
      >
        {`Let ${name} offer ${what}`}
      </WorldActionButton>
    </div>
  )
}

/** Stands for offers where a provider leads to another screen. */
function ProviderLinkSummary({ provider, table }: { provider: ServiceProvider; table: CampaignTable }) {
  // A provider may have no link settings, and the empty object lets the branches below read from
  // it without asking.
  const { kind, name, link = {}, shopId } = provider
  if (kind === 'fence') {
    // If the shop isn't found, the rate falls back to 0 and the text says 0%. Rounding removes the
    // noise of the multiplication: 0.55 * 100 gives slightly more than 55 and is shown as 55%.
    const { buyRate = 0 } = findById(table.shops, shopId) ?? {}
    return (
      <p className="small">
        Buys at {Math.round(buyRate * 100)}% of value through this shop's Sell tab, while the black market is open. No
        questions are asked; nothing is flagged.
      </p>
    )
  }
  if (kind === 'bank') {
    const { loan } = link
    // The rate is in hundredths of a percent, so 500 is shown as 5%. A maxCopper of 0 leaves out
    // the upper limit instead of printing it. The text ends in a space because the next sentence
    // follows directly, and without a loan it is undefined, which React renders as nothing.
    const terms =
      loan &&
      `Starting terms: ${loan.rateBps / 100}% ${loan.compound ? 'compound' : 'simple'} every ${periodText(loan.periodDays)}${
        loan.maxCopper > 0 ? `, up to ${formatCopper(loan.maxCopper)}` : ''
      }. `
    return (
      <p className="small">
        Opens a loan request naming {name}. {terms}The DM decides every request.
      </p>
    )
  }
  // A link kind that is neither fence nor bank is shown by its roles. Without roles the list stays
  // empty.
  const { npcs } = readWorld(table.journal.world)
  return (
    <ul aria-label={`${serviceProviderLabel(provider)} roles`} className="service-offers">
      {link.roles?.map((role) => {
        const { key, name: work, npcId } = role
        // A role without an npcId names nobody, while an id that isn't found is shown as "Unknown
        // NPC", so an open post and a lost person can be told apart.
        const named = npcId ? ` · ${findById(npcs, npcId)?.name ?? 'Unknown NPC'}` : ''
        return (
          <li key={key} className="list-line">
            <div>
              <p className="name">{work}</p>
              <p className="small hint">Proposes a staff contract for one of the party's properties{named}.</p>
            </div>
            <span className="figure">{wageLabel(role)}</span>
          </li>
        )
      })}
    </ul>
  )
}
