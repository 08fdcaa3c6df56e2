/*
 * Lets groups be ticked and joined at one place, and sends that as a single 'party-merge' command.
 * State holds only the ticks and the picked place. The rest, from the problem text to the place
 * and the summary, is worked out from the table at each drawing, so an open dialog follows changes
 * made elsewhere. The dialog closes itself only once the merge has succeeded.
 */
import { useState } from 'react'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { mainGroupId } from '#model/records/party/party-group.ts'
import { partyLayoutFingerprint } from '#model/rules/party/group-members.ts'
import { groupSummaries, placePath } from '#model/rules/party/group-summaries.ts'
import { broadestPlace, mergeProblem } from '#model/rules/party/merge-groups.ts'
import { groupPlace } from '#model/rules/party/party-groups.ts'
import { Button } from '#ui/controls/button.tsx'
import { TickRows } from '#ui/controls/tick-rows.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { GroupChip } from './group-marks.tsx'
import { useGroupAction } from './use-group-action.ts'

interface MergeGroupsDialogProps {
  table: CampaignTable
  /** Ticked from the start, if they can merge. */
  initial: readonly string[]
  onClose: () => void
}

/** Groups that are together go on as one. */
export function MergeGroupsDialog({ table, initial, onClose }: MergeGroupsDialogProps) {
  const { command } = useLedgerActions()
  const { isBusy, error, run } = useGroupAction()
  // If the suggested groups can't all merge, only the first two start ticked, and these may still
  // have a problem, which is then shown. The function runs for the first drawing only, so a later
  // change of initial has no effect.
  const [ticked, setTicked] = useState(() => (mergeProblem(table, initial) ? initial.slice(0, 2) : initial))
  // undefined means that nothing was picked yet, while null is a real pick: no particular place.
  const [place, setPlace] = useState<string | null>()
  const groups = groupSummaries(table, { role: 'dm' })
  // Drops ticks of groups that have gone since. What follows has to use this list and not ticked,
  // or the command could name a group that isn't there.
  const selected = ticked.filter((groupId) => groups.some(({ id }) => id === groupId))
  const problem = mergeProblem(table, selected)
  // Each place once, with null counting as one. Two groups at the mill give a single entry and no
  // question; one at the mill and one nowhere give two, and the select appears.
  const places = [...new Set(selected.map((groupId) => groupPlace(table, groupId).locationId))]
  // A pick holds only while a selected group is there. With 'mill' picked, unticking the one group
  // at the mill takes it out of places, and broadestPlace decides again. While there is a problem
  // the place is null.
  const into = place !== undefined && places.includes(place) ? place : problem ? null : broadestPlace(table, selected)
  const isWhole = selected.length === groups.length
  // The id follows what would be sent, as in 'scouts|riders|mill'. A null place joins as an empty
  // last part.
  const { commandId } = useCommandId([...selected, into].join('|'))
  const pathOf = (locationId: string | null) => placePath(table, locationId)
  // The main group if it is ticked, otherwise the first one ticked. The last fallback gives
  // groupPlace an id to work with even when nothing is ticked.
  const survivor = selected.includes(mainGroupId) ? mainGroupId : (selected[0] ?? mainGroupId)
  // Asked only when there is no place to name. A merged group on the road is then described by
  // where it stands, and without a description the text falls back to the place.
  const road = !into && groupPlace(table, survivor).position?.description
  const where = road ? `where it stands (${road})` : `at ${pathOf(into) || 'no particular place'}`

  const merge = async () => {
    const before = partyLayoutFingerprint(table)
    const fields = { kind: 'party-merge', id: commandId, before, groupIds: selected, intoLocationId: into } as const
    // On failure the dialog stays open with its ticks, and the error line tells why.
    if (!(await run(() => command(fields), isWhole ? 'The party regrouped.' : 'Groups merged.'))) return
    onClose()
    // What opened the dialog may have gone with the groups.
    setTimeout(() => document.getElementById('split-party-button')?.focus({ preventScroll: true }), 50)
  }
  // Selects hold strings, so a null place is offered as '' and turned back into null when picked.
  // Closing by any means other than Cancel arrives through onOpenChange.
  return (
    <ThemedDialog open title="Merge groups" onOpenChange={(open) => !open && onClose()}>
      <fieldset className="group-choices">
        <legend className="caps">Groups to merge</legend>
        <TickRows
          rows={groups.map((group) => ({
            id: group.id,
            name: <GroupChip {...group} text={group.name} />,
            hint: `${group.members.map(({ name }) => name).join(', ')} · ${group.where}`,
          }))}
          ticked={selected}
          onTick={setTicked}
        />
      </fieldset>
      {!problem && places.length > 1 && (
        <SelectField
          label="Merged group is at"
          options={places.map((locationId) => ({
            value: locationId ?? '',
            label: pathOf(locationId) || 'No particular place',
          }))}
          value={into}
          onChange={(value) => setPlace(value || null)}
        />
      )}
      {problem ? (
        <p role="status" className="mt-4">
          {problem}
        </p>
      ) : (
        <>
          <h3 className="caps mt-4">After merging</h3>
          <ul className="small list-disc pl-5">
            <li>
              {isWhole ? (
                <>
                  <strong>The party is whole again</strong> {where}. One marker, one Here sheet.
                </>
              ) : (
                `The merged group is ${where}.`
              )}
            </li>
            <li>Each group's journeys stay in history.</li>
            <li>Nothing is charged; no time passes; balances, the pool and fairness don't change.</li>
          </ul>
        </>
      )}
      <DialogFoot>
        <ErrorLine>{error}</ErrorLine>
        <Button variant="ghost" onClick={onClose}>
          Cancel
        </Button>
        <Button disabled={isBusy || problem !== ''} onClick={() => void merge()}>
          {isWhole ? 'Merge · regroup the party' : 'Merge groups'}
        </Button>
      </DialogFoot>
    </ThemedDialog>
  )
}
