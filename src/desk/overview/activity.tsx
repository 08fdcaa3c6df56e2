/*
 * Shows recent transactions and account balances, for the DM as well as for players.
 * `DeskActivity` joins the two parts for the Desk, with wider panels in place of the short list
 * where there is room; the player's page places `RecentActivity` and `Funds` itself. Both start
 * from the purses that `partyPurses` gives for the seat, so a player also finds a character here
 * who isn't with the party. `OwnSheet` alone goes by the narrower `treasuryPurses`. The selections
 * fall back to empty lists as long as there is no table to read.
 */
import { ArrowDownLeft, ArrowUpRight } from 'lucide-react'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import { characterSheetView, importedSheetOf } from '#model/rules/characters/character-sheet-view.ts'
import { toldLine } from '#model/rules/ledger/told-summary.ts'
import { partyPurses } from '#party/party-purses.ts'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { useMediaQuery } from '#platform/use-media-query.ts'
import { useTimely } from '#platform/while-seen.ts'
import { FeatureLink } from '#shell/features/feature-link.tsx'
import { useHistoryState } from '#shell/history/use-history.ts'
import { useNoneYet } from '#shell/history/use-none-yet.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { LinkRow } from '#shell/links/link-row.tsx'
import { buttonClass } from '#ui/controls/button.tsx'
import { AccountPicture } from '#ui/icons/account-picture.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'
import { Person } from '#ui/icons/person.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'
import { EmptyState } from '#ui/messages/empty-state.tsx'
import { CoinStack } from '#ui/money/coin-stack.tsx'
import { SignedAmount } from '#ui/money/signed-amount.tsx'
import { Worth } from '#ui/money/worth.tsx'
import { treasuryPurses } from './accounts.ts'
import { latestEntries, latestTransactions } from './latest-entries.ts'
import { relativeAge } from './relative-age.ts'

/**
 * The dynamic import keeps the wide panels out of what this module loads at once, since a narrow
 * Desk draws the short list instead.
 */
const WideDeskPanels = lazyPart(async () => (await import('./wide-desk-panels.tsx')).WideDeskPanels, 'Loading…')

/** On the Desk: what moved lately, who has what, and what was said last. */
export function DeskActivity() {
  // A rem in a media query follows the browser's initial font size, not the page's styles: 64rem
  // is 1024 pixels at the usual 16, and more for somebody who reads in larger type.
  const isWide = useMediaQuery('(width >= 64rem)')
  return (
    <div className="overview-activity">
      {isWide ? <WideDeskPanels /> : <RecentActivity />}
      <Funds />
    </div>
  )
}

/** The newest money of the accounts that somebody sees. */
export function RecentActivity() {
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  // Tells that the ledger goes on beyond the lines at hand. The count then gets a plus: 500 lines
  // with more behind them read as "500+".
  const { more } = useHistoryState().ledger
  const { ledgerRows } = usePreferences().prefs
  const purses = useLedgerValue((table) => partyPurses(table, seat)) ?? []
  const ledger = useLedgerValue((table) => table.ledger) ?? []
  // Serves twice: its keys decide which lines are shown, its values name the account on each row.
  // A line whose purse was removed has no name here and drops out.
  const names = new Map(purses.map(({ id, name }) => [id, name]))
  const lines = ledger.filter(({ purseId }) => names.has(purseId))
  // The filter has to come first. Were the latest taken from the whole ledger, lines of other
  // accounts would use up the places and the list could be short or empty. Several days of the
  // same work may be joined into one row, so the "Latest" number counts rows, while the total
  // beside it counts ledger lines.
  const latest = latestTransactions(lines, ledgerRows)
  // Called even when there are rows, because a hook may not depend on a condition.
  const none = useNoneYet('transactions', 'No transactions yet')
  return (
    <section aria-labelledby="recent-activity">
      <div className="section-head">
        <h2 className={isDm ? 'subheading' : 'heading'} id="recent-activity">
          Recent activity
        </h2>
        <FeatureLink feature={isDm ? 'reports' : 'finances'}>Full ledger</FeatureLink>
      </div>
      {latest.length === 0 ? (
        <EmptyState
          icon={<NavigationEmblem icon="coins" size={56} />}
          title={none}
          body="Record a payment or trade at a shop to see your activity."
          action={
            // Players ask for payments at the Bank.
            <AppLink
              href={isDm ? '/party?action=pay' : '/features/bank#request-payment'}
              className={buttonClass('outline')}
            >
              Record a payment
            </AppLink>
          }
        />
      ) : (
        <>
          <p className="small hint">
            Latest {latest.length} of {countOf(more ? `${lines.length}+` : lines.length, 'transaction')}
          </p>
          <ul className="mt-1 border-t border-line">
            {latest.map((line) => (
              <ActivityRow key={line.id} line={line} account={names.get(line.purseId) ?? ''} />
            ))}
          </ul>
        </>
      )}
    </section>
  )
}

function ActivityRow({ line, account }: { line: LedgerLine; account: string }) {
  const { copper, at } = line
  // The age would otherwise stand still between renders: a line drawn as "now" has to read "1h"
  // when somebody returns to the page an hour later.
  const age = useTimely(() => relativeAge(at))
  // Zero takes the incoming arrow but shows no amount. For -250 the arrow points out,
  // `SignedAmount` gets the signed number, and its label is made from 250, as the sign is not part
  // of the text.
  const isIn = copper >= 0
  const Arrow = isIn ? ArrowDownLeft : ArrowUpRight
  return (
    <li className="list-line overview-row">
      <Arrow className={isIn ? 'ico gain' : 'ico loss'} aria-hidden />
      <span className="min-w-0">
        <span className="block font-semibold">{toldLine(line)}</span>{' '}
        <span className="small hint">
          {account} · {age}
        </span>
      </span>
      {copper !== 0 && <SignedAmount copper={copper} label={formatCopper(Math.abs(copper))} />}
    </li>
  )
}

/** Who has what, and what was said last; for players also the way to their sheet and their room. */
export function Funds() {
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  const purses = useLedgerValue((table) => partyPurses(table, seat)) ?? []
  // Asking for one entry spares sorting the notes. Of two notes with the same time, the one that
  // stands earlier in the list wins. Without notes this is undefined, and the row is left out.
  const message = useLedgerValue(({ notes }) => latestEntries(notes, 1)[0]?.text)
  // At most six purses are listed, in the order `partyPurses` gives them; the link in the heading
  // leads to the rest. The DM sees the coins as they lie in the purse, a player sees their worth
  // as one sum in copper.
  return (
    <section aria-labelledby="overview-funds">
      <div className="section-head">
        <h2 className="subheading" id="overview-funds">
          {isDm ? 'Party funds' : 'Your funds'}
        </h2>
        <ArrowLink href="/party">View all</ArrowLink>
      </div>
      {purses.length === 0 && (
        <p className="small hint pb-2">
          {isDm ? (
            'No characters or party funds yet.'
          ) : (
            <>
              <strong>No character yet.</strong> Your coins appear here once the DM gives you a character.
            </>
          )}
        </p>
      )}
      <ul className="overview-rows">
        {purses.slice(0, 6).map(({ id, name, kind, portrait, coins }) => (
          <li key={id}>
            <LinkRow
              href="/party"
              picture={<AccountPicture account={{ name, kind, portrait }} />}
              name={name}
              detail={kind === 'party' ? 'Shared fund' : 'Character'}
            >
              {isDm ? <CoinStack coins={coins} /> : <Worth copper={coinsToCopper(coins)} />}
            </LinkRow>
          </li>
        ))}
        {!isDm && <OwnSheet />}
        {message !== undefined && (
          <li>
            <LinkRow
              href="/share"
              picture={<FantasyIcon ui="message" size={40} />}
              name="Latest message"
              detail={message}
            />
          </li>
        )}
        {!isDm && (
          <li>
            <LinkRow
              href="/share"
              picture={<FantasyIcon ui="Campaign" size={40} />}
              name="Multiplayer"
              detail="Room, chat & connection status"
            />
          </li>
        )}
      </ul>
    </section>
  )
}

/** The way to the player's first character. */
function OwnSheet() {
  const seat = useSeat()
  const own = useLedgerValue((table) => {
    // The first purse of a player's treasury is a character who is with the party, so one who
    // stayed behind is passed over even when listed first.
    const [purse] = treasuryPurses(table, seat)
    // With no such purse the selection is undefined, just as it is before there is a table, so one
    // check below covers both. Empty `classes` give way to a general text: "Ana · Character &
    // handouts".
    return purse && { purse, classes: characterSheetView(purse, [], importedSheetOf(table, purse.id)).classes }
  })
  if (!own) return null
  const { purse, classes } = own
  return (
    <li>
      <LinkRow
        href="/?view=sheet"
        picture={<Person name={purse.name} portrait={purse.portrait} />}
        name="Your character sheet"
        detail={`${purse.name} · ${classes || 'Character & handouts'}`}
      />
    </li>
  )
}
