/*
 * Renders one switch, chosen by the role of the seat. The DM's switch toggles `followView` in the
 * journal by a command, so it holds for the whole table; the player's switch keeps a choice on the
 * device, under a key made of the room and the seat's purses, and sends no command. The shared
 * setting comes first: while `followView` is off, a player gets no switch at all.
 */
import { useRoomLink } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { tabletopSessionOf } from '#model/records/world/tabletop-session.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { toggleTabletopSession } from '#model/rules/visibility/toggle-commands.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import type { Seat } from '#storage/device/seat.ts'
import { SwitchRow } from '#ui/controls/switch-row.tsx'
import { followScopeKey, setFollowing, useFollowing } from './follow-choice.ts'

interface FollowSettingProps {
  table: CampaignTable
  seat: Seat
}

/** Whether tokens go along to the maps that their players open: the DM allows it, and each player may say no. */
export function FollowSetting(props: FollowSettingProps) {
  if (props.seat.role === 'dm') return <AllowFollowing {...props} />
  const { followView } = tabletopSessionOf(readWorld(props.table.journal.world))
  return followView ? <FollowMe {...props} /> : null
}

function AllowFollowing({ table }: FollowSettingProps) {
  // The switch keeps no state of its own: `checked` comes from the journal, so it turns once a
  // changed `table` arrives.
  const { isBusy, error, notice, send } = useCommandForm({
    done: '',
    failed: 'The setting could not be saved. Try again.',
  })
  const { followView = false } = tabletopSessionOf(readWorld(table.journal.world))
  return (
    <div>
      <SwitchRow
        label="Character tokens follow players' map view"
        hint="Off by default. Only maps the player can already open, in the same place (zone) as their character; never during combat."
        checked={followView}
        disabled={isBusy}
        onChange={() => void send(() => toggleTabletopSession(table.journal, 'followView'))}
      />
      <FormMessages error={error} notice={notice} />
    </div>
  )
}

function FollowMe({ table, seat: { purseIds } }: FollowSettingProps) {
  const scope = followScopeKey(useRoomLink().code, purseIds)
  // The hint names the first character in the order of `purseIds`; ids without a record and purses
  // of another kind are passed over. The choice itself holds for the whole seat.
  const own = purseIds.map((id) => findById(table.purses, id)).find((purse) => purse?.kind === 'character')
  return (
    <SwitchRow
      label="Follow me"
      hint={`Your token moves to the map you open. Turn off to browse without moving ${own?.name ?? 'your character'}.`}
      checked={useFollowing(scope)}
      onChange={(isOn) => setFollowing(scope, isOn)}
    />
  )
}
