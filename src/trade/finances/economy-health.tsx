/*
 * Shows the DM what the party is worth, what money came in and went out, and how wealth compares
 * with character level. All of it is drawn from one view computed from the campaign table, and the
 * worth sheet already gets that view while the rest still waits for it. A note above the figures
 * tells which sessions they lack and can load the history. Money that fits no kind is listed entry
 * by entry at the end.
 */
import { useState } from 'react'
import { useEconomyView } from '#ledger/archives/use-economy-view.ts'
import { useTable } from '#ledger/use-ledger.ts'
import { signedMoney } from '#model/base/money/money-text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { countOf } from '#model/base/text.ts'
import { faucetLabels, sinkLabels } from '#model/rules/finance/health/buckets.ts'
import type { EconomyView } from '#model/rules/finance/health/economy-view.ts'
import type { FlowSummary } from '#model/rules/finance/health/flow-summary.ts'
import { toldSummary } from '#model/rules/ledger/told-summary.ts'
import { hasLoadableHistory, hasUnloadedHistory } from '#rooms/history/held-history.ts'
import { loadAllHistory } from '#rooms/history/load-history.ts'
import { LoadButton } from '#shell/history/load-button.tsx'
import { useHistoryState } from '#shell/history/use-history.ts'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { LongList } from '#ui/lists/long-list.tsx'
import { Waits } from '#ui/messages/waits.tsx'
import { MoneyFlowTable } from './money-flow-table.tsx'
import { MoneySums } from './money-sums.tsx'
import { WealthByLevel } from './wealth-by-level.tsx'
import { WorthSheet } from './worth-sheet.tsx'
import './economy-health.css'

/** Tells the DM whether the party gets rich too fast, and by what. */
export function EconomyHealth() {
  const table = useTable()
  // Nothing is drawn before there is a table, so the part below can compute its view without
  // asking for one.
  return table && <Health table={table} />
}

function Health({ table }: { table: CampaignTable }) {
  const view = useEconomyView(table)
  // The view has its 'campaign' sums once it is read. This check also narrows the type, which the
  // coverage note and the flows need.
  const isRead = 'campaign' in view
  return (
    <section className="health parts" aria-labelledby="economy-health-title">
      <div className="health-head">
        <h2 className="heading" id="economy-health-title">
          Economy health
        </h2>
        <p className="small hint">
          DM only. Where the party’s money comes from and where it goes, computed on this device from the ledger.
          Nothing is stored or changed.
        </p>
        {isRead && <EconomyCoverageNote view={view} />}
      </div>
      <WorthSheet table={table} view={view} />
      {isRead ? (
        <>
          <Flows view={view} />
          <WealthByLevel table={table} />
        </>
      ) : (
        <Waits />
      )}
    </section>
  )
}

/** Says what the figures lack, and loads it. */
function EconomyCoverageNote({ view: { notLoaded, unreadable } }: { view: EconomyView }) {
  // Not null while a load is running. Its total can lag behind the steps done, so the larger of
  // the two is shown: 5 done of 3 reads as 5 of 5.
  const { all } = useHistoryState()
  // Whole sessions can be missing from the view, or just older ledger entries; either makes the
  // figures incomplete.
  const isMissing = notLoaded > 0 || hasUnloadedHistory()
  // A running load keeps the note in place even when nothing else is left to say, so that its
  // progress stays readable.
  if (!all && !isMissing && unreadable === 0) return null
  // A known number of missing sessions is told first; the general sentence is for when that number
  // is 0. Neither is shown during a load, as the progress takes their place.
  const missing =
    notLoaded > 0 ? `${countOf(notLoaded, 'earlier session')} not loaded.` : 'Earlier ledger entries are not loaded.'
  // Verb and noun change together with the count, and the sentence is finished below: 1 gives '1
  // archived session cannot be read and is not counted.' Loading doesn't hide it.
  const unread = countOf(
    unreadable,
    'archived session cannot be read and is',
    'archived sessions cannot be read and are',
  )
  return (
    <div role="group" aria-label="Economy health coverage" className="health-coverage">
      <p role="status" className="small">
        {all
          ? `Loading the campaign's history… ${all.done} of ${countOf(Math.max(all.total, all.done), 'step')}`
          : isMissing && `${missing} These figures cover what this device has loaded.`}
        {unreadable > 0 && ` ${unread} not counted.`}
      </p>
      {(all || hasLoadableHistory()) && (
        <LoadButton isLoading={all !== null} label="Load" loadingLabel="Loading…" load={loadAllHistory} />
      )}
    </div>
  )
}

/**
 * The keys are the values that the grouping state can take, so the control hands back one of them.
 */
const groupings = { session: 'By session', week: 'By in-game week' }

function Flows({ view }: { view: EconomyView }) {
  // Both groupings are already in the view, so a switch picks other rows and computes nothing
  // anew. The sums by kind further down cover the whole campaign and don't change with it.
  const [grouping, setGrouping] = useState<'session' | 'week'>('session')
  const isWeekly = grouping === 'week'
  return (
    <>
      <section>
        <div className="section-head">
          <h3 className="subheading">Money in and out by {isWeekly ? 'in-game week' : 'session'}</h3>
          <div className="ml-auto">
            <SegmentedControl label="Group money by" options={groupings} value={grouping} onChange={setGrouping} />
          </div>
        </div>
        <MoneyFlowTable rows={isWeekly ? view.weeks : view.sessions} weekly={isWeekly} />
        <p className="small hint pt-3">
          In: encounter loot, sales, income, quest rewards, loans and DM grants. Out: purchases, upkeep and wages,
          services, travel, loan repayments and DM deductions. Money moved between party members and party funds (Give,
          splits) is not in or out; it is shown under “Moved in party”. Item-only entries are not money.
        </p>
      </section>
      <section aria-labelledby="money-by-kind">
        <h3 className="subheading" id="money-by-kind">
          Campaign so far, by kind
        </h3>
        <FlowCategories flows={view.campaign} />
        <Unclassified view={view} />
      </section>
    </>
  )
}

function FlowCategories({ flows: { faucets, sinks } }: { flows: FlowSummary }) {
  return (
    <div className="health-kinds">
      <Categories title="Faucets · money in" labels={faucetLabels} sums={faucets} />
      <Categories title="Sinks · money out" labels={sinkLabels} sums={sinks} />
    </div>
  )
}

/**
 * One Kind for both records, so that labels and sums must have the same keys; faucets can't be
 * given the labels of sinks.
 */
interface CategoriesProps<Kind extends string> {
  title: string
  labels: Record<Kind, string>
  sums: Record<Kind, number>
}

function Categories<Kind extends string>({ title, labels, sums }: CategoriesProps<Kind>) {
  // The labels set the order of the kinds. Those at exactly 0 are left out, while a negative sum
  // stays, and if none is left the list says so.
  const kinds = (Object.keys(labels) as Kind[]).filter((kind) => sums[kind] !== 0)
  return (
    <div>
      <h4 className="caps">{title}</h4>
      {kinds.length === 0 && <p className="small hint py-2">None yet.</p>}
      {kinds.length > 0 && <MoneySums sums={kinds.map((kind) => ({ label: labels[kind], copper: sums[kind] }))} />}
    </div>
  )
}

function Unclassified({ view: { campaign, unclassified } }: { view: EconomyView }) {
  // Count and net for the title come from the campaign's sums, the rows from the view's own list
  // of entries. That list alone decides whether the section appears.
  const { count, net } = campaign.unclassified
  if (unclassified.length === 0) return null
  return (
    <FoldSection title={`Unclassified: ${countOf(count, 'entry', 'entries')} · ${signedMoney(net)}`}>
      <LongList
        items={unclassified}
        keyOf={({ lineIds }) => lineIds.join()}
        rowHeight={44}
        label="Unclassified entries"
      >
        {({ summary, copper, reason }) => (
          <p className="health-unclassified">
            {toldSummary(summary)} <strong>{signedMoney(copper)}</strong>
            {reason && <span className="hint"> · {reason}</span>}
          </p>
        )}
      </LongList>
    </FoldSection>
  )
}
