/*
 * Shows the DM the groups of a split party as cards, with the characters who are away listed below
 * them. What it displays is worked out from the table on each render; the only state kept here is
 * which of the two dialogs is open. The Merge button and the cards open the merge dialog through
 * the same state, which also carries the groups it begins with. Players get nothing, and neither
 * does a party that isn't split.
 */
import { useState } from 'react'
import { useSeat, useTable } from '#ledger/use-ledger.ts'
import { formatCampaignMinute } from '#model/base/campaign-time-text.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import { campaignMinute } from '#model/rules/finance/campaign-minute.ts'
import { awayCharacters, groupSummaries } from '#model/rules/party/group-summaries.ts'
import { isPartySplit } from '#model/rules/party/party-groups.ts'
import { Button } from '#ui/controls/button.tsx'
import { AwayList } from './away-list.tsx'
import { EditGroupsDialog } from './edit-groups-dialog.tsx'
import { GroupCard } from './group-card.tsx'
import { GroupMoves } from './group-moves.tsx'
import { MergeGroupsDialog } from './merge-groups-dialog.tsx'

/** The DM's groups while the party is split. */
export function PartyGroupsPanel({ onPlacement }: { onPlacement: (purseId: string) => void }) {
  const { role } = useSeat()
  const table = useTable()
  const [isEditing, setEditing] = useState(false)
  // Undefined means that the merge dialog is closed; a list opens it with those group ids as its
  // initial choice. The Merge button passes the ids of all the groups shown, while a card hands
  // over a list of its own. An empty list would open the dialog too, because an array is truthy.
  const [merging, setMerging] = useState<readonly string[]>()
  // Stands after the hooks, because React needs the same hooks in the same order on each render,
  // also when the party splits or merges while this is mounted.
  if (role !== 'dm' || !table || !isPartySplit(table)) return null
  const groups = groupSummaries(table, { role })
  const away = awayCharacters(table)
  const now = formatCampaignMinute(campaignMinute(parseFinance(table.journal.finance)))
  return (
    <section id="party-groups" className="mb-8 scroll-mt-24" aria-labelledby="party-groups-title">
      <div className="section-head flex-wrap">
        <h2 id="party-groups-title" className="heading">
          Groups · the party is split
        </h2>
        <span className="ml-auto flex gap-2">
          <Button variant="secondary" onClick={() => setEditing(true)}>
            Edit groups…
          </Button>
          <Button variant="secondary" onClick={() => setMerging(groups.map(({ id }) => id))}>
            Merge…
          </Button>
        </span>
      </div>
      <p className="small hint my-2">
        {now} · one campaign clock for every group. Session Time and downtime pass for everyone.
      </p>
      <GroupMoves table={table} />
      <div className="group-cards">
        {groups.map((group) => (
          <GroupCard key={group.id} table={table} group={group} groups={groups} onMerge={setMerging} />
        ))}
      </div>
      {away.length > 0 && (
        <>
          <h3 className="caps mt-4">Away from the party</h3>
          <AwayList table={table} people={away} onPlacement={onPlacement} />
          <p className="small hint mt-2">
            Who leaves the party or comes back is set in each character's placement. Edit groups… only moves people from
            one group to another.
          </p>
        </>
      )}
      {isEditing && <EditGroupsDialog table={table} onClose={() => setEditing(false)} />}
      {merging && <MergeGroupsDialog table={table} initial={merging} onClose={() => setMerging(undefined)} />}
    </section>
  )
}
