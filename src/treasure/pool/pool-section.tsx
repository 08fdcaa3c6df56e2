/*
 * Decides what the current seat may see of the treasure pool, then shows the sum beside either the
 * lots or the history. The checks run in a fixed order: table loaded, character present, fund
 * available, and only then the open pool. Below that point the role is not passed on; a defined
 * list of own purses means a player and undefined means the DM. The filter and the purse being
 * marked for are state of the lot list, so switching to the history and back resets them.
 */
import { useState } from 'react'
import { useIsPlayerCopy } from '#ledger/use-is-player-copy.ts'
import { useLedgerState, useSeat, useTable } from '#ledger/use-ledger.ts'
import { countOf, firstName } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { toldValue } from '#model/rules/items/told-holding.ts'
import { controlsPartyCharacter } from '#model/rules/party/companion-funds.ts'
import { partyFunds } from '#model/rules/party/party-funds.ts'
import { lotClaims, poolClaimants, poolLots } from '#model/rules/treasure/pool-lots.ts'
import type { PoolSectionProps } from '#party/party-screen.tsx'
import { AppLink } from '#shell/links/app-link.tsx'
import { BesideList } from '#ui/beside-list.tsx'
import { Button, buttonClass } from '#ui/controls/button.tsx'
import { ChipButton } from '#ui/controls/chips.tsx'
import { LinkButton } from '#ui/controls/text-button.tsx'
import { FactRow } from '#ui/lists/fact-row.tsx'
import { tabPanel, Tabs } from '#ui/menus/tabs.tsx'
import { Waits } from '#ui/messages/waits.tsx'
import { columnsFor, Worth } from '#ui/money/worth.tsx'
import { FairnessSummaryLine } from '../fairness/fairness-summary-line.tsx'
import { Marked, PassAllControl } from './pass-all-control.tsx'
import { PoolHistory } from './pool-history.tsx'
import { PoolLot } from './pool-lot.tsx'
import { RecentResolutions } from './recent-resolutions.tsx'
import './pool.css'

type View = 'pool' | 'history'

/** What the party found, and who wants it. */
export function PoolSection({ onAddFund, onSellSplit }: PoolSectionProps) {
  const { ready } = useLedgerState()
  const table = useTable()
  const { role, purseIds } = useSeat()
  if (!ready || !table) return <Waits />
  const isDm = role === 'dm'
  const lots = poolLots(table)
  // Whoever is away sees none of the party's funds.
  if (!controlsPartyCharacter(table, { role, purseIds }))
    return (
      <>
        <p className="banner">
          <strong>Away from the party.</strong> Rejoin the party to see and claim the treasure pool.
        </p>
        <PoolHistory table={table} />
      </>
    )
  // This has to follow the check for being away, since a player who sees no funds for that reason
  // would otherwise read that the campaign has none. Pooled lots alone are enough to open the
  // pool.
  if (lots.length === 0 && partyFunds(table).length === 0)
    return (
      <p className="banner">
        The treasure pool lives in a party fund. This campaign has none, so the pool is not available.{' '}
        {isDm && onAddFund && <LinkButton onClick={onAddFund}>Add party fund</LinkButton>}
      </p>
    )
  // Only the DM passes undefined. A player without purses passes an empty list and still gets the
  // player's side.
  return <OpenPool table={table} lots={lots} own={isDm ? undefined : purseIds} onSellSplit={onSellSplit} />
}

interface OpenPoolProps {
  table: CampaignTable
  lots: readonly Holding[]
  /** A player's purses; none for the DM, who records everybody's claims. */
  own: readonly string[] | undefined
  onSellSplit: () => void
}

function OpenPool({ table, lots, own, onSellSplit }: OpenPoolProps) {
  const [view, setView] = useState<View>('pool')
  const isReadOnly = useIsPlayerCopy()
  const claimants = poolClaimants(table)
  // Undefined for the DM, but possibly an empty list for a player none of whose purses can claim.
  // An empty list is truthy, so the checks on it below still take the player's branch.
  const mine = own && claimants.filter(({ id }) => own.includes(id))
  // The DM counts the recorded value; a player counts only what has been told, and an untold value
  // adds 0. Three units at 200 copper are 600 for the DM, and 0 for a player who doesn't know the
  // value.
  const valueOf = (lot: Holding) => lot.quantity * (own ? (toldValue(lot) ?? 0) : lot.unitCopper)
  // The leading 0 covers an empty pool, where Math.max without arguments would give minus
  // infinity.
  const greatest = Math.max(0, ...lots.map(valueOf))
  return (
    <BesideList
      style={columnsFor(greatest)}
      sum={
        <PoolSum
          table={table}
          lots={lots}
          mine={mine}
          worth={lots.reduce((sum, lot) => sum + valueOf(lot), 0)}
          onSellSplit={onSellSplit}
        />
      }
      sheet={
        <>
          {mine && (
            <p className="say">
              {isReadOnly
                ? "On a player link the pool is read-only: your characters live on the DM's device. Ask the DM to mark your claims at the table."
                : "Mark what you need, would take (Greed) or don't want (Pass). The DM decides; nothing moves until then. You can change a claim until the DM resolves the item."}
            </p>
          )}
          <FairnessSummaryLine />
        </>
      }
    >
      <section className="pool">
        <Tabs
          look="heads"
          label="Treasure pool views"
          prefix="pool-view"
          tabs={[
            { id: 'pool', label: 'In the pool', count: lots.length },
            { id: 'history', label: 'History' },
          ]}
          current={view}
          onChange={setView}
        />
        <div {...tabPanel('pool-view', view)}>
          {view === 'history' ? (
            <PoolHistory table={table} />
          ) : (
            <Lots table={table} lots={lots} claimants={claimants} mine={mine} isReadOnly={isReadOnly} />
          )}
        </div>
      </section>
    </BesideList>
  )
}

interface PoolSumProps {
  table: CampaignTable
  lots: readonly Holding[]
  mine: readonly Purse[] | undefined
  worth: number
  onSellSplit: () => void
}

function PoolSum({ table, lots, mine, worth, onSellSplit }: PoolSumProps) {
  const funds = partyFunds(table)
  // Names only the funds that hold something in the pool. If the pool is empty, the first fund
  // stands in, so the heading still has a name.
  const holding = funds.filter(({ id }) => lots.some(({ purseId }) => purseId === id))
  const names = (holding.length > 0 ? holding : funds.slice(0, 1)).map(({ name }) => name).join(', ')
  // Counts single items, not lots: stacks of 1, 1 and 10 are three lots but twelve items.
  const units = lots.reduce((sum, { quantity }) => sum + quantity, 0)
  const claims = lots.map(({ id }) => lotClaims(table, id))
  // A lot is ready as soon as one claim is Need or Greed. Lots without claims, or with nothing but
  // Pass, are not counted.
  const ready = claims.filter((marks) => marks.some(({ choice }) => choice !== 'pass')).length
  // Ready and waiting can overlap. With four claimants, a lot marked Need by one and Pass by two
  // is ready, and also waiting for the fourth.
  const waiting = claims.filter((marks) => marks.length < poolClaimants(table).length).length
  const [me] = mine ?? []
  // Progress follows the first of the player's purses. For the DM there is no such purse, so no
  // claim matches and the count stays 0; the parts that show it are left out then.
  const marked = claims.filter((marks) => marks.some(({ purseId }) => purseId === me?.id)).length
  // The marked share is computed only when there are lots, which keeps the division away from
  // zero.
  return (
    <div className="pool-sum">
      <p className="caps">Treasure pool · {names}</p>
      <h2 className="heading">
        {countOf(units, 'item')} {mine ? 'waiting' : `· ${ready} ready to resolve`}
      </h2>
      <dl className="lines pool-facts">
        <FactRow label="Lots">{lots.length}</FactRow>
        <FactRow label="Recorded value">
          <Worth copper={worth} />
        </FactRow>
        {me && (
          <FactRow label={`Your claims (${firstName(me.name, table.purses)})`}>
            {marked} of {lots.length} marked
          </FactRow>
        )}
      </dl>
      {me && lots.length > 0 && <Marked part={marked / lots.length} />}
      {!mine && lots.length > 0 && (
        <>
          <p className="small">
            {countOf(ready, 'lot has', 'lots have')} at least one Need or Greed.
            {waiting > 0 &&
              ` ${countOf(waiting, 'lot is', 'lots are')} still waiting for claims; unmarked counts as Pass when you resolve.`}
          </p>
          <AppLink href="/features/review?from=%2Fparty#treasure-pool-claims" className={buttonClass()}>
            Resolve claims in Review Inbox <span className="arrow">→</span>
          </AppLink>
          <Button variant="secondary" onClick={onSellSplit}>
            Sell & split…
          </Button>
        </>
      )}
    </div>
  )
}

/**
 * These names are also the keys of the lists, labels and empty texts in the lot list, so a new
 * filter needs an entry in each, and a chip.
 */
type Filter = 'all' | 'unmarked' | 'need'

interface LotsProps {
  table: CampaignTable
  lots: readonly Holding[]
  claimants: readonly Purse[]
  mine: readonly Purse[] | undefined
  isReadOnly: boolean
}

function Lots({ table, lots, claimants, mine, isReadOnly }: LotsProps) {
  const [filter, setFilter] = useState<Filter>('all')
  // A player marks for their own purses, the DM for every claimant.
  const options = mine ?? claimants
  // One character after the other says what they want, of everything that lies there.
  const [chosenId, choose] = useState('')
  // If the chosen purse is no longer among the options, the first one takes its place. Undefined
  // remains only when there are no options at all.
  const chosen = options.find(({ id }) => id === chosenId) ?? options[0]
  const [me] = mine ?? []
  // Answers for the first own purse. The DM has none, so each lot comes back without a claim, but
  // the DM gets no filter chips either and stays on all.
  const myClaim = ({ id }: Holding) => lotClaims(table, id).find(({ purseId }) => purseId === me?.id)?.choice
  // All three lists are built on every render, because each chip shows its count. Of five lots
  // with two marked Need and one Pass, the chips read 5, 2 and 2. Under the unmarked filter, a lot
  // vanishes once its claim is in the table.
  const parts: Record<Filter, readonly Holding[]> = {
    all: lots,
    unmarked: lots.filter((lot) => !myClaim(lot)),
    need: lots.filter((lot) => myClaim(lot) === 'need'),
  }
  const labels = { all: 'All', unmarked: 'Not marked by me', need: 'My Need' } as const
  const emptyTexts = {
    all: `The pool is empty. ${
      mine
        ? 'When the DM adds treasure, it appears here for claims.'
        : 'Add loot to a party fund with “Put in the treasure pool”, or send encounter items to the pool.'
    }`,
    unmarked: 'You have marked everything that lies here.',
    need: 'You haven’t marked anything as Need.',
  }
  // The text for an empty list depends on the pool first and the filter second: with no lots at
  // all, the pool is called empty even if the Need filter is still on.
  return (
    <>
      {lots.length > 0 && (
        <div className="pool-tools">
          {me && (
            <div className="filters" role="group" aria-label="Show">
              {(['all', 'unmarked', 'need'] as const).map((id) => (
                <ChipButton key={id} pressed={filter === id} onClick={() => setFilter(id)}>
                  {labels[id]} · {parts[id].length}
                </ChipButton>
              ))}
            </div>
          )}
          {!isReadOnly && options.length > 0 && (
            <PassAllControl
              table={table}
              lots={lots}
              options={options}
              chosen={chosen}
              onChoose={choose}
              isDm={!mine}
            />
          )}
        </div>
      )}
      {parts[filter].map((lot) => (
        <PoolLot
          key={lot.id}
          table={table}
          lot={lot}
          claimants={claimants}
          options={options}
          chosen={chosen}
          onChoose={choose}
          isDm={!mine}
          isReadOnly={isReadOnly}
        />
      ))}
      {parts[filter].length === 0 && <p className="hint py-4">{emptyTexts[lots.length === 0 ? 'all' : filter]}</p>}
      <p className="small hint pt-3">
        A claim for a stack is one claim for the whole stack; the DM hands units out one at a time. Companion NPCs don't
        claim; the DM can still give them items.
      </p>
      <RecentResolutions table={table} />
    </>
  )
}
