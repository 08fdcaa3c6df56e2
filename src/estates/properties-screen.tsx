/*
 * Shows owned properties, those for sale and, for a DM, the workshop as tabs, and lets the address
 * decide what is open. A hash comes before the list in the search, and that before the list picked
 * at the first render. Choices are written back into the search in place of the current history
 * entry. A property named by the hash is copied into the search by an effect, so that both ways of
 * naming one end in the same place.
 */
import { useLocation, useNavigate } from '@tanstack/react-router'
import { useEffect, useEffectEvent, useState } from 'react'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { propertiesOf } from '#model/rules/estates/storage-access.ts'
import { ShowDraftsContext, StayingDraftsContext } from '#shell/drafts/use-draft-guard.ts'
import { FeatureGround } from '#shell/features/feature-screen.tsx'
import { propertyAnchorId, voyagesAnchorId } from '#shell/links/anchors.ts'
import { TabPanels, Tabs } from '#ui/menus/tabs.tsx'
import { PropertyDetails } from './owned/property-details.tsx'
import { isOffered, visibleProperties } from './register/find-listings.ts'
import { PropertyMarketplace } from './register/property-marketplace.tsx'
import { EstateWorkshop } from './workshop/estate-workshop.tsx'

type List = 'owned' | 'sale' | 'workshop'

/** Where links lead on this screen. */
const anchors: Readonly<Record<string, List>> = {
  'owned-properties': 'owned',
  'campaign-operations': 'owned',
  'property-listings': 'sale',
  'estate-workshop': 'workshop',
}

/** Houses and land: what is owned, what is for sale, and the DM's rules for them. */
export function PropertiesScreen() {
  const seat = useSeat()
  const owned = useLedgerValue((table) => propertiesOf(table, seat))
  // `Properties` takes its first list and its starting holdings from its first render, so it must
  // not be mounted before `owned` is there. An empty list is truthy and passes.
  return owned && <Properties owned={owned} />
}

function Properties({ owned }: { owned: readonly Holding[] }) {
  const seat = useSeat()
  const forSale =
    useLedgerValue(
      (table) => visibleProperties(table, seat).filter((listing) => isOffered(listing, 'available')).length,
    ) ?? 0
  // Kept from the first render, so buying a first property does not pull the buyer away from the
  // sale list.
  const [first] = useState<List>(owned.length > 0 ? 'owned' : 'sale')
  const hash = useLocation({ select: (location) => location.hash })
  const search = useLocation({ select: (location) => location.search as { list?: List; property?: string } })
  const navigate = useNavigate()
  // Whoever goes on to their properties after buying one wants to see that one.
  const [last, setLast] = useState<{ hash: string; owned: readonly Holding[]; bought?: string | undefined }>({
    hash,
    owned,
  })
  // Setting state while rendering makes React render again at once, before the children; the
  // comparison ends the loop. Each change of hash also notes what is owned at that time, for the
  // next comparison.
  if (hash !== last.hash) {
    const isLeaving = hash === 'owned-properties'
    // Something counts as bought if it is owned now but was not at the last change of hash. With
    // nothing owned at first and the farm bought since, going to `#owned-properties` gives the
    // farm. Of several new ones the first is taken, and a change to another hash clears it.
    setLast({ hash, owned, bought: isLeaving ? owned.find(({ id }) => !findById(last.owned, id))?.id : undefined })
  }
  // The hash may point at the property itself or at its voyages. If it fits nothing that is owned,
  // this stays undefined and the anchors decide.
  const addressed =
    last.bought ?? owned.find(({ id }) => hash === propertyAnchorId(id) || hash === voyagesAnchorId(id))?.id
  const asked = addressed ? 'owned' : (anchors[hash] ?? search.list ?? first)
  const open: readonly List[] = seat.role === 'dm' ? ['owned', 'sale', 'workshop'] : ['owned', 'sale']
  // Catches a mistyped list as well as the workshop asked for by a player.
  const list = open.includes(asked) ? asked : first

  // A list stays on the page with all that was typed there; only another property asks before it takes the place of one.
  const show = (next: List) =>
    void navigate({
      to: '.',
      // No hash is passed, so the router drops the old one. Were it kept, it would go on
      // outranking the list just chosen.
      search: (now) => ({ ...now, list: next }),
      resetScroll: false,
      replace: true,
      ignoreBlocker: true,
    })
  const choose = (property: string) =>
    void navigate({
      to: '.',
      // Unlike `show`, this does not ignore blockers, because another property takes the place of
      // the one being edited and its unsaved words must be asked about.
      search: (now) => ({ ...now, list: 'owned', property }),
      resetScroll: false,
      replace: true,
    })
  // As an effect event it reads the latest search without making the effect below run on each
  // change of it.
  const nameInAddress = useEffectEvent((property: string) =>
    navigate({
      to: '.',
      // `hash: true` keeps the hash that led here; without it `addressed` would be lost with the
      // navigation.
      search: (now) => ({ ...now, property }),
      hash: true,
      resetScroll: false,
      replace: true,
      // It is the one that is shown already.
      ignoreBlocker: search.property === undefined,
    }),
  )
  // Runs only when the addressed property changes. A later choice by hand drops the hash, leaves
  // `addressed` undefined and is therefore not overwritten.
  useEffect(() => {
    if (addressed !== undefined) void nameInAddress(addressed)
  }, [addressed])

  // `chosenId` falls back to `addressed` for the renders before the effect has put the property
  // into the search.
  const lists = [
    {
      id: 'owned' as const,
      label: 'Owned',
      count: owned.length,
      content: <PropertyDetails chosenId={search.property ?? addressed} onChoose={choose} />,
    },
    { id: 'sale' as const, label: 'For sale', count: forSale, content: <PropertyMarketplace /> },
    ...(seat.role === 'dm'
      ? [{ id: 'workshop' as const, label: 'DM estate workshop', content: <EstateWorkshop /> }]
      : []),
  ]
  return (
    <>
      <FeatureGround>
        <Tabs label="Properties" look="heads" prefix="properties" current={list} onChange={show} tabs={lists} />
      </FeatureGround>
      <TabPanels
        prefix="properties"
        current={list}
        panels={lists.map(({ id, content }) => ({
          id,
          content: (
            <ShowDraftsContext value={() => show(id)}>
              <StayingDraftsContext value={id !== 'owned'}>{content}</StayingDraftsContext>
            </ShowDraftsContext>
          ),
        }))}
      />
    </>
  )
}
