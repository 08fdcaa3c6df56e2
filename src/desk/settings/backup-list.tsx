/*
 * Lists the saves on this device and offers what can be done with each. Loading, previewing and
 * exporting are passed to the parent as an action, while removal is asked about and carried out
 * here. The list never changes its own rows: after a removal onRemoved tells the parent, which has
 * to pass in the new backups.
 */
import { useRef } from 'react'
import { toast } from '#platform/toasts.ts'
import type { BackupAction } from '#ledger/backups/backup-actions.ts'
import { reportFailure } from '#ledger/run.ts'
import { useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { type DeviceBackup, removeDeviceBackup } from '#storage/backup/device-backups.ts'
import { isLockedFile } from '#storage/backup/packed-file.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { Button } from '#ui/controls/button.tsx'
import { focusFirst, partsAround } from '#ui/focus-around.ts'
import { ActionMenu, MenuItem } from '#ui/menus/action-menu.tsx'
import { useCampaigns } from '../campaigns/use-campaigns.ts'

interface BackupListProps {
  backups: readonly DeviceBackup[]
  isBusy: boolean
  onAction: (action: BackupAction) => void
  onRemoved: () => void
}

export function BackupList({ backups, isBusy, onAction, onRemoved }: BackupListProps) {
  const { role } = useSeat()
  const { joined } = useRoomLink()
  const { open, others } = useCampaigns()
  const list = useRef<HTMLUListElement>(null)
  // Must stay below the hooks, which have to run in the same order whether or not there are saves.
  if (backups.length === 0) return <p className="hint">No saves yet.</p>
  // The open campaign gives an empty text, which the filter in the row's second line drops, so
  // only saves of other campaigns carry a name. An id that matches none of them counts as deleted.
  const campaignOf = ({ campaignId }: DeviceBackup) =>
    campaignId === open.id ? '' : (others.find(({ id }) => id === campaignId)?.name ?? 'Deleted campaign')
  const remove = async (save: DeviceBackup) => {
    const body =
      'The copy is deleted from this device. The campaign that is open is not changed. Export it first if you still want the file.'
    // Its menu exports it, which may ask for a password.
    const question = { title: 'Remove this save?', body, tone: 'danger', copy: null, confirmLabel: 'Remove' } as const
    // Anything but a yes ends here, before storage or focus is touched.
    if (!(await askConfirm(question))) return
    // If the deletion fails, the steps after it are skipped: the focus stays, the parent isn't
    // told and no success message shows.
    await reportFailure(async () => {
      await removeDeviceBackup(save.id)
      // The menu that had the focus goes with its row.
      const place = backups.indexOf(save)
      // Works because each child of the list is the row of the save at the same index. Of three
      // saves, removing the last (index 2) finds nothing at 3 and takes 1. The only save has no
      // neighbour, so the parts around the list are tried. This has to come before onRemoved,
      // while the rows are still there to be counted.
      const neighbour = list.current?.children[place + 1] ?? list.current?.children[place - 1]
      focusFirst([neighbour?.querySelector<HTMLElement>('[aria-haspopup]'), ...partsAround(list.current)])
      onRemoved()
      toast.success('Save removed.')
    }, 'That save could not be removed.')
  }
  return (
    <ul ref={list} className="border-t border-ruled" aria-label="Saved copies">
      {backups.map((save) => (
        <li key={save.id} className="flex min-h-14 items-center gap-3 border-b border-line">
          <div className="min-w-0 grow">
            <p className="font-semibold">
              {save.name} {isLockedFile(save.file) && <Badge>Locked</Badge>}
            </p>
            <p className="small hint">{[timeOf(save), campaignOf(save)].filter(Boolean).join(' · ')}</p>
          </div>
          <Button
            variant="secondary"
            disabled={isBusy || joined || role === 'player'}
            onClick={() => onAction({ kind: 'load', save })}
          >
            Load
          </Button>
          <ActionMenu label={`Actions for ${save.name}`}>
            <MenuItem label="Preview contents" onSelect={() => onAction({ kind: 'preview', save })} />
            <MenuItem label="Export" onSelect={() => onAction({ kind: 'export', save })} />
            <MenuItem label="Remove" tone="danger" onSelect={() => void remove(save)} />
          </ActionMenu>
        </li>
      ))}
    </ul>
  )
}

/** Two DMs who lead in turns have several files of one campaign: the time of the import doesn't tell which is the latest. */
function timeOf({ savedAt, capturedAt }: DeviceBackup): string {
  // A save with a capture time shows both moments, the capture first; one without shows just when
  // it was saved.
  return capturedAt ? `From ${formatMoment(capturedAt)}, imported ${formatMoment(savedAt)}` : formatMoment(savedAt)
}
