/*
 * Lists the shops by name, each as a folding line with its state today and the editor of its
 * schedule inside. The screen reads the campaign day, the market and any pending downtime once and
 * hands them down, so lines and editors count from the same day. Editors don't report back to the
 * screen: a line shows what the ledger's table holds, not what is being typed.
 */
import { clsx } from 'clsx'
import type { ReactNode } from 'react'
import { useSeat, useTable } from '#ledger/use-ledger.ts'
import { byName } from '#ledger/whole-ledger.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import { locationLabel } from '#model/records/places/location-chain.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import type { ShopSchedule } from '#model/records/shops/shop-schedule.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { hasPendingDowntime } from '#model/rules/finance/pending-downtime.ts'
import { stockOfShop } from '#model/rules/market/stock-of-shop.ts'
import { FeatureGround } from '#shell/features/feature-screen.tsx'
import { FinanceReadinessNotice } from '#shell/finance-readiness-notice.tsx'
import { TextLink } from '#shell/links/text-link.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { ShopScheduleEditor } from './shop-schedule-editor.tsx'
import './schedules.css'

/** The DM lets shops open, close and restock by the campaign's days. */
export function ShopSchedulesScreen() {
  const { role } = useSeat()
  const table = useTable()
  // Players see nothing, and neither does the DM until there is a table. Both hooks stand above
  // this return, so they run on each render.
  if (role !== 'dm' || !table) return null
  const { day } = parseFinance(table.journal.finance)
  const market = readMarket(table.journal.market)
  // One flag for the whole campaign: while downtime is pending, the editors of all shops are
  // disabled together.
  const isPending = hasPendingDowntime(table)
  return (
    <div className="schedules">
      <FeatureGround>
        <p>
          Campaign day <strong>{day}</strong>
        </p>
        <ArrowLink href="/market">Open Market &amp; stock</ArrowLink>
      </FeatureGround>
      <FinanceReadinessNotice pendingDowntime={isPending} waits="shop schedules can change" />
      {table.shops.length > 0 && (
        <p className="schedule-row schedule-heads caps" aria-hidden>
          <span>Shop</span>
          <span>Opening days</span>
          <span>Today</span>
        </p>
      )}
      <div>
        {byName(table.shops).map((shop) => (
          <ScheduledShop key={shop.id} shop={shop} place={locationLabel(market, shop.locationId)} day={day}>
            <ShopScheduleEditor shop={shop} stock={stockOfShop(table.stock, shop.id)} day={day} disabled={isPending} />
          </ScheduledShop>
        ))}
      </div>
      {table.shops.length === 0 && (
        <p>
          <TextLink href="/market">Create a shop in Market &amp; stock</TextLink> first.
        </p>
      )}
      <p className="small hint">
        Opening days repeat from day 0. Scheduled restocking tops up finite stock without reducing surplus or changing
        unlimited stock.
      </p>
    </div>
  )
}

interface ScheduledShopProps {
  shop: Shop
  place: string
  /** The campaign's day. */
  day: number
  /**
   * The editor, placed inside the fold by the screen.
   */
  children: ReactNode
}

/** Its line says what is so today. */
function ScheduledShop({ shop: { name, category, schedule, closed }, place, day, children }: ScheduledShopProps) {
  // The title doubles as the accessible name of the fold's button, as in "The Full Sack · Manual ·
  // Open". The dots are there for that name, while the place and the strip of days are hidden from
  // it. With a schedule, the word "Scheduled" gets the read-aloud class too, because the strip
  // takes its place on screen. Tests find the button by this name, so a change of wording reaches
  // them.
  return (
    <FoldSection
      look="plain"
      title={
        <span className="schedule-row">
          <FantasyIcon entry={{ name, category }} size={40} />
          <span>
            {name}
            <span className="small hint schedule-place" aria-hidden>
              {place}
            </span>
          </span>
          <span className="small hint">
            <span className="read-aloud"> · </span>
            <span className={clsx(schedule && 'read-aloud')}>{schedule ? 'Scheduled' : 'Manual'}</span>
            {schedule && <DaysInLine schedule={schedule} day={day} />}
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
  )
}

/** The days of its cycle: open ones are filled, and today's is underlined. */
function DaysInLine({ schedule: { cycleDays, openDays }, day }: { schedule: ShopSchedule; day: number }) {
  // Positions count from 0, as openDays does. On day 12 of a cycle of 7 with days 0 to 4, the
  // first five marks are open and the sixth is today's. The strip is hidden from screen readers,
  // which get the words beside it.
  return (
    <span className="schedule-line" aria-hidden>
      {Array.from({ length: cycleDays }, (_, position) => (
        <span
          key={position}
          className={clsx(openDays.includes(position) && 'is-open', position === day % cycleDays && 'is-today')}
        />
      ))}
    </span>
  )
}
