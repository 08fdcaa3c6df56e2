/*
 * Shows one button per group and hands the id of a clicked one to `onChange`. It keeps no state:
 * the button whose id equals `value` is the pressed one, so the mark moves only once the parent
 * passes the new id back.
 */
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { groupBadge } from '#model/rules/party/group-badge.ts'
import { GroupBadge } from '#party/groups/group-marks.tsx'

interface WhosePlaceSwitchProps {
  table: CampaignTable
  /** The groups' ids. */
  groups: readonly string[]
  value: string
  onChange: (groupId: string) => void
}

/** Whose surroundings are shown while the party is divided. */
export function WhosePlaceSwitch({ table, groups, value, onChange }: WhosePlaceSwitchProps) {
  return (
    <div role="group" aria-label="Whose place" className="flex flex-wrap gap-2">
      {groups.map((id) => {
        const { name, letter, colour } = groupBadge(table, id)
        return (
          <button key={id} type="button" className="chip" aria-pressed={id === value} onClick={() => onChange(id)}>
            <GroupBadge letter={letter} colour={colour} />
            {name}
          </button>
        )
      })}
    </div>
  )
}
