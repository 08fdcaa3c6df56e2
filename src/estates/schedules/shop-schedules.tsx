import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import { hasPendingDowntime } from '#model/rules/finance/pending-downtime.ts'
import { stockOfShop } from '#model/rules/market/stock-of-shop.ts'
import { FinanceReadinessNotice } from '#shell/finance-readiness-notice.tsx'
import { AppLink } from '#shell/links/app-link.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { ShopScheduleEditor } from './shop-schedule-editor.tsx'
import './schedules.css'

export function ShopSchedulesScreen() {
  return (
    <>
      <p>
        <AppLink href="/market" className="link">
          Open Market &amp; stock <span className="arrow">→</span>
        </AppLink>
      </p>
      <ShopSchedulesAndPlans />
    </>
  )
}

/** The DM lets shops open, close and restock by the campaign's days. */
export function ShopSchedulesAndPlans() {
  const { role } = useSeat()
  const table = useLedgerValue((whole) => whole)
  if (role !== 'dm' || !table) return null
  const { day } = parseFinance(table.journal.finance)
  const isPending = hasPendingDowntime(table)
  return (
    <FoldSection title="Shop schedules" anchorId="campaign-operations" defaultOpen>
      <div className="schedules">
        <p className="small hint">
          Campaign day {day}. Time advances only when the DM approves downtime. Opening days repeat from day 0.
          Scheduled restocking tops up finite stock without reducing surplus or changing unlimited stock.
        </p>
        <FinanceReadinessNotice pendingDowntime={isPending} />
        <h2 className="caps">Opening days &amp; restocks</h2>
        {table.shops.map((shop) => (
          <FoldSection
            key={shop.id}
            title={`${shop.name} · ${shop.schedule ? 'Scheduled' : 'Manual'} · ${shop.closed ? 'Closed' : 'Open'}`}
          >
            <ShopScheduleEditor shop={shop} stock={stockOfShop(table.stock, shop.id)} day={day} disabled={isPending} />
          </FoldSection>
        ))}
        {table.shops.length === 0 && (
          <p>
            <AppLink href="/market" className="link">
              Create a shop in Market &amp; stock
            </AppLink>{' '}
            first.
          </p>
        )}
      </div>
    </FoldSection>
  )
}
