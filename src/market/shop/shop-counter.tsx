import { type ComponentType, Suspense, useEffect, useMemo, useState } from 'react'
import { useFinanceReadiness } from '#ledger/use-finance-readiness.ts'
import { useLedgerValue, useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { readServices } from '#model/records/places/services-state.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { readBlacksmith } from '#model/records/smithing/blacksmith-state.ts'
import { defaultPartyFundId, pursesToChoose } from '#model/rules/party/party-funds.ts'
import { isVendorHidden, reachObstacle, shopTradeObstacle } from '#model/rules/party/reach.ts'
import { serviceKindLabels } from '#model/rules/services/service-labels.ts'
import { toggleBlackMarket } from '#model/rules/visibility/toggle-commands.ts'
import { readShopPayer, writeShopPayer } from '#platform/shop-payer.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { WorldActionButton } from '#shell/world-action-form.tsx'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { isPreviewing } from '#storage/state/preview.ts'
import { BesideList } from '#ui/beside-list.tsx'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'
import { useDollarEstimate } from '#ui/money/use-dollar-estimate.ts'
import type { Counter } from './buy-row.tsx'
import { CounterPurse } from './counter-purse.tsx'
import { SellToShopForm } from './sell-to-shop-form.tsx'
import { ShopInventory } from './shop-inventory.tsx'

interface ShopCounterProps {
  shop: Shop
  sellHoldingId: string | undefined
  services?: readonly ComponentType<{ shop: Shop; payerId: string }>[] | undefined
}

/** Where a purse buys what is on the shelves, and sells what the shop takes. */
export function ShopCounter({ shop, sellHoldingId, services = [] }: ShopCounterProps) {
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  const campaignId = getActiveCampaignId()
  // Whoever has a lent device next, or the DM, isn't likely to pay from the same purse.
  const isLent = seat.handedOver === true
  const purses = useLedgerValue((table) => pursesToChoose(table, seat))
  const [isForCharacter, setForCharacter] = useState(false)
  const accounts = useMemo(() => {
    const offered = purses ?? []
    const characters = isForCharacter ? offered.filter(({ kind }) => kind === 'character') : []
    return characters.length > 0 ? characters : offered
  }, [purses, isForCharacter])
  const [wanted, setWanted] = useState(() => (isLent ? '' : readShopPayer(campaignId, shop.id, !isDm)))
  const fundId = useLedgerValue((table) => defaultPartyFundId(table))
  // Who paid here last time may be gone by now.
  const payer = findById(accounts, wanted) ?? chosenOrOnly(accounts, '', fundId)
  const payerId = payer?.id ?? ''
  // Whoever may use the party fund from now on still pays with the coins that they see.
  if (payer && !isDm && payer.id !== wanted) setWanted(payer.id)
  // They do so in the next shop, too. What a DM looks at as a player is nobody's choice.
  const ownId = !isDm && !isLent && !isPreviewing() && accounts.length === 1 ? payerId : ''
  useEffect(() => writeShopPayer(campaignId, shop.id, ownId), [campaignId, shop.id, ownId])

  const { reason } = useFinanceReadiness()
  const obstacle =
    useLedgerValue((table) => {
      return shopTradeObstacle(shop, table) ?? (payerId && reachObstacle(table, seat, payerId, shop))
    }) || reason
  const sellTo = isForCharacter ? (payer?.name ?? '') : undefined
  // Brothers and sisters who share a device may go on with each other's purse.
  const paid =
    !isDm && accounts.length > 1 && payer ? `Purchase recorded. Paid by ${payer.name}.` : 'Purchase recorded.'
  const done = isForCharacter ? `Sold 1 to ${sellTo}.` : paid
  const estimate = useDollarEstimate()
  /** The same object while only money moves: the rows aren't drawn again for every purchase. */
  const counter = useMemo<Counter>(
    () => ({ payerId, sellTo, done, obstacle, isDm, estimate }),
    [payerId, sellTo, done, obstacle, isDm, estimate],
  )
  return (
    <BesideList
      sum={
        <CounterPurse
          accounts={accounts}
          payer={payer}
          isDm={isDm}
          isForCharacter={isForCharacter}
          onForCharacter={setForCharacter}
          onPayer={(purseId) => {
            setWanted(purseId)
            if (!isLent) writeShopPayer(campaignId, shop.id, purseId)
          }}
        />
      }
      sheet={<SellToShopForm shopId={shop.id} payerId={payerId} initialHoldingId={sellHoldingId} />}
    >
      <ShopTurnNotice />
      {isDm && <HiddenVendorNotice shop={shop} />}
      <ShopInventory
        shopId={shop.id}
        counter={counter}
        ways={
          <nav aria-label="Also here" className="shop-ways">
            {services.length > 0 && <ServicesHere shopId={shop.id} isDm={isDm} />}
            <TextLink href="#sell" className="shop-way-to-sell">
              <span>
                Sell<span className="phone:read-aloud"> to this shop</span>
              </span>
              <span className="arrow arrow--down">↓</span>
            </TextLink>
          </nav>
        }
      />
      <Suspense>
        {services.map((Service, index) => (
          <Service key={index} shop={shop} payerId={payerId} />
        ))}
      </Suspense>
      {!isDm && !obstacle && (
        <p className="small hint py-4">You can buy and sell. Only the dungeon master can change prices.</p>
      )}
    </BesideList>
  )
}

const forge = 'Blacksmith'

/** What people do here for money. */
function ServicesHere({ shopId, isDm }: { shopId: string; isDm: boolean }) {
  const labels = useLedgerValue(({ journal }) => {
    const isHere = (one: { shopId: string }) => one.shopId === shopId
    const kinds = readServices(journal.services).providers.filter(isHere)
    const hasForge = readBlacksmith(journal.blacksmith).profiles.some(isHere)
    return [...new Set(kinds.map(({ kind }) => serviceKindLabels[kind])), ...(hasForge ? [forge] : [])]
  })
  if (!labels?.length && !isDm) return null
  return (
    <TextLink href={labels?.[0] === forge ? '#forge' : '#services'}>
      <span>
        Services{labels && labels.length > 0 && <span className="phone:read-aloud">: {labels.join(', ')}</span>}
      </span>
      <span className="arrow arrow--down">↓</span>
    </TextLink>
  )
}

/** Shown, players who are there find the vendor, and everybody can trade. */
function HiddenVendorNotice({ shop }: { shop: Shop }) {
  const isHidden = useLedgerValue((table) => isVendorHidden(shop, table))
  const reveal = useLedgerValue(({ journal }) => toggleBlackMarket(journal))
  if (!isHidden || !reveal) return null
  return (
    <div className="banner mb-4">
      This black-market vendor is hidden.
      <WorldActionButton input={reveal}>Reveal black market</WorldActionButton>
    </div>
  )
}

/** Why buying has to wait for players in a shared campaign. The frame tells the DM, and says aloud whose turn it is. */
function ShopTurnNotice() {
  const { joined, viewOnly: isPaused, live, mine, who } = useRoomLink()
  const isPlayer = useSeat().role === 'player'
  if (!isPlayer || !joined || (!isPaused && (live || mine))) return null
  return (
    <p className="banner mb-4">
      {isPaused
        ? 'Between sessions · players view only. Buying waits until the DM resumes play.'
        : `It is ${who}'s turn. Buying waits.`}
    </p>
  )
}
