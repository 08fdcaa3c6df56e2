import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { openShops } from '#model/rules/market/open-shops.ts'
import { periodTotals } from '#model/rules/journal/period-totals.ts'
import { combinedWealth } from '#model/rules/party/wealth.ts'
import { partyPurses } from '#party/party-purses.ts'
import { LedgerCoverageNote } from '#shell/history/earlier-entries.tsx'
import { AppLink } from '#shell/links/app-link.tsx'
import type { Seat } from '#storage/device/seat.ts'
import { buttonClass } from '#ui/controls/button.tsx'
import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'
import { SignedAmount } from '#ui/money/signed-amount.tsx'
import { useDollarEstimate } from '#ui/money/use-dollar-estimate.ts'
import { GreatWorth, Worth } from '#ui/money/worth.tsx'
import { treasuryPurses } from './accounts.ts'

const actions = {
  dm: [
    ['Add loot', '/party?action=add'],
    ['Review requests', '/features/review'],
    ['Manage shops', '/market'],
    ['Economy rules', '/features/financial'],
  ],
  player: [
    ['Your inventory', '/?view=sheet'],
    ['Give', '/party?action=give'],
    ['Browse market', '/market'],
    ['Your party', '/party'],
  ],
} as const

/** What has moved in the session that goes on, or today. */
function movement(table: CampaignTable, seat: Seat) {
  const session = table.journal.sessions.find(({ endedAt }) => endedAt === undefined)
  const purses = session ? treasuryPurses(table, seat) : partyPurses(table, seat)
  const ids = purses.map(({ id }) => id)
  const period = session ?? { startedAt: new Date().setHours(0, 0, 0, 0) }
  return { session: session?.name, since: period.startedAt, net: periodTotals(table.ledger, period, ids).net }
}

/** What the party owns, or a player's characters. */
export function Treasury() {
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  const figures = useLedgerValue((table) => {
    const purses = treasuryPurses(table, seat)
    const ids = new Set(purses.map(({ id }) => id))
    const held = table.holdings.filter(({ purseId }) => ids.has(purseId))
    return {
      ...combinedWealth(purses, table.holdings),
      holdings: held.length,
      properties: held.filter(({ kind }) => kind === 'property').length,
      characters: purses.length,
      shops: openShops(table.shops, isDm ? undefined : seat.shopIds).length,
    }
  })
  if (!figures) return null
  const counts = [
    { label: 'Recorded holdings', count: figures.holdings, href: '/party?section=funds' },
    { label: 'Open shops', count: figures.shops, href: '/market' },
    ...(isDm
      ? []
      : [
          { label: 'Characters', count: figures.characters, href: '/party', isExtra: true },
          { label: 'Properties', count: figures.properties, href: '/party', isExtra: true },
        ]),
  ]
  return (
    <section className="treasury" aria-label={isDm ? 'Campaign treasury' : 'Your treasury'}>
      <TreasurySheet {...figures} />
      <div className="treasury-more">
        <ul className="treasury-counts">
          {counts.map(({ label, count, href, ...more }) => (
            <li key={label} data-extra={'isExtra' in more || undefined}>
              <AppLink href={href}>
                <span className="small hint">{label}</span> <strong>{count}</strong>
              </AppLink>
            </li>
          ))}
        </ul>
        <div className="treasury-acts">
          {actions[seat.role].map(([label, href], index) => (
            <AppLink key={label} href={href} className={buttonClass(index === 0 ? 'primary' : 'secondary')}>
              {label}
            </AppLink>
          ))}
        </div>
      </div>
    </section>
  )
}

function TreasurySheet({
  coin,
  items,
  property,
  total,
}: {
  coin: number
  items: number
  property: number
  total: number
}) {
  const seat = useSeat()
  const moved = useLedgerValue((table) => movement(table, seat))
  const estimate = useDollarEstimate()(coin)
  const ledger = useLedgerValue((table) => table.ledger) ?? []
  const { session, since = 0, net = 0 } = moved ?? {}
  return (
    <div className="sheet" data-tone="paper">
      <h2 className="caps flex items-center gap-2">
        <NavigationEmblem icon="coins" size={22} />
        {seat.role === 'dm' ? 'Campaign treasury' : 'Your treasury'}
      </h2>
      <p className="mt-2">
        <GreatWorth copper={coin} className={coin >= 10_000_000 ? 'great--mid' : undefined} />
      </p>
      {estimate && <p className="small hint">{estimate}</p>}
      <p className="small my-2">
        {net === 0 ? (
          session ? (
            `No net coin movement · ${session}`
          ) : (
            'No coin moved today'
          )
        ) : (
          <>
            <SignedAmount copper={net} label={formatCopper(Math.abs(net))} />{' '}
            {session ? `net this session · ${session}` : 'net today'}
          </>
        )}
      </p>
      <LedgerCoverageNote since={since} ledger={ledger} />
      <dl className="treasury-sum">
        <div>
          <dt>Holdings value</dt>
          <dd>
            <Worth copper={items + property} />
          </dd>
        </div>
        <div className="total summed">
          <dt>Total wealth</dt>
          <dd>
            <Worth copper={total} />
          </dd>
        </div>
      </dl>
    </div>
  )
}
