import { clsx } from 'clsx'
import { type ReactNode, useState } from 'react'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import type { Shop } from '#model/records/shops/shop.ts'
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
        <div className="schedule-shops">
          {table.shops.map((shop) => (
            <ScheduledShop key={shop.id} shop={shop}>
              <ShopScheduleEditor
                shop={shop}
                stock={stockOfShop(table.stock, shop.id)}
                day={day}
                disabled={isPending}
              />
            </ScheduledShop>
          ))}
        </div>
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

/** Its line says what is so today; an open one takes the whole width. */
function ScheduledShop({ shop: { name, schedule, closed }, children }: { shop: Shop; children: ReactNode }) {
  const [isOpen, setOpen] = useState(false)
  return (
    <div className={clsx(isOpen && 'is-open')}>
      <FoldSection
        onFold={setOpen}
        title={
          <span className="schedule-title">
            <span>{name}</span>
            <span className={clsx('small', !schedule && 'hint')}>
              <span className="read-aloud"> · </span>
              {schedule ? 'Scheduled' : 'Manual'}
            </span>
            <span className={clsx('small', !closed && 'hint')}>
              <span className="read-aloud"> · </span>
              {closed ? 'Closed' : 'Open'}
            </span>
          </span>
        }
      >
        {children}
      </FoldSection>
    </div>
  )
}
