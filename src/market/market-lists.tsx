import { type ComponentType, Suspense, useState } from 'react'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { useStandpoints } from '#ledger/use-standpoints.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { anybodysKey, keepValue, readValue } from '#platform/device-values.ts'
import { useChanged } from '#platform/use-changed.ts'
import type { Seat } from '#storage/device/seat.ts'
import { tabPanel, Tabs } from '#ui/menus/tabs.tsx'
import { Waits } from '#ui/messages/waits.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { visitableShops } from './find-shops.ts'
import { MarketShops } from './market-shops.tsx'

/** What is for sale somewhere else than in a shop. */
interface OtherGoods {
  /** How much of it this seat finds. */
  count: (table: CampaignTable, seat: Seat) => number
  Content: ComponentType
}

export interface MarketListsProps {
  exchanges: OtherGoods
  listings: OtherGoods
}

/** What a device keeps for each. It only told whether the exchanges were open, once: those are 1. */
const kept = { shops: '0', exchanges: '1', listings: '2' } as const
const keptKey = anybodysKey('coinreckon.market.exchange-open.v1')

type ListId = keyof typeof kept

const readKept = (): ListId => {
  const value = readValue(keptKey)
  return value === kept.exchanges ? 'exchanges' : value === kept.listings ? 'listings' : 'shops'
}

/** All that is for sale, one list behind each title. Whoever comes back finds the one that they left. */
export function MarketLists({ exchanges, listings }: MarketListsProps) {
  const seat = useSeat()
  const groupIds = useStandpoints()
  const counts = useLedgerValue((table) => ({
    shops: visitableShops(table, table.shops, { isDm: seat.role === 'dm', shopIds: seat.shopIds, groupIds }).length,
    exchanges: exchanges.count(table, seat),
    listings: listings.count(table, seat),
  }))
  const [current, setCurrent] = useState(readKept)
  const addressed = useAddressed('global-market')
  if (useChanged(addressed, false) && addressed) setCurrent('exchanges')
  // Once shown it stays on the page, and with it what was typed there.
  const [opened, setOpened] = useState<readonly ListId[]>([])
  if (!opened.includes(current)) setOpened([...opened, current])

  const lists = [
    { id: 'shops', label: 'Shops', Content: MarketShops },
    { id: 'exchanges', label: 'Trade Exchanges', anchorId: 'global-market', Content: exchanges.Content },
    { id: 'listings', label: 'Holdings and property', Content: listings.Content },
  ] as const
  return (
    <div className="market-lists">
      <Tabs
        look="heads"
        label="What is for sale"
        prefix="market"
        tabs={lists.map(({ id, label }) => ({ id, label, count: counts?.[id] ?? 0 }))}
        current={current}
        onChange={(id) => {
          setCurrent(id)
          keepValue(keptKey, kept[id])
        }}
      />
      {lists.map(
        ({ id, Content, ...list }) =>
          opened.includes(id) && (
            <div key={id} {...tabPanel('market', id)} hidden={id !== current}>
              <div id={'anchorId' in list ? list.anchorId : undefined} className="scroll-mt-24">
                <Suspense fallback={<Waits />}>
                  <Content />
                </Suspense>
              </div>
            </div>
          ),
      )}
    </div>
  )
}
