/*
 * Lets somebody choose a picture for a purse or go back to the default one. A chosen file is first
 * turned into a portrait string and then sent as a `portrait` command; the default skips the first
 * step. The message afterwards depends on whether the command was committed and on the state of
 * the room.
 */
import { toast } from '#platform/toasts.ts'
import { reportFailure } from '#ledger/run.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useRoomLink } from '#ledger/use-ledger.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { portraitFromFile } from '#platform/picture-file.ts'
import { useAction } from '#shell/use-action.ts'
import { Button, buttonClass } from '#ui/controls/button.tsx'
import { AccountPicture } from '#ui/icons/account-picture.tsx'
import { defaultPortrait } from '#ui/icons/person.tsx'

const failed = 'Could not save portrait'

export function PortraitPicker({ purse }: { purse: Purse }) {
  const { isBusy: isSaving, report } = useAction()
  const { command } = useLedgerActions()
  const { joined, live } = useRoomLink()
  const choose = async (input: HTMLInputElement) => {
    // Has to be read before the input is emptied, since that empties its file list too. The File
    // object itself stays usable.
    const file = input.files?.[0]
    // So that the same file can be chosen again.
    input.value = ''
    // The list may be empty, and then there is nothing to save.
    if (!file) return
    // Reading the picture happens inside the reported action as well, so a file that can't be
    // turned into a portrait is reported like a failed save.
    await report(async () => {
      const portrait = await portraitFromFile(file)
      const { status } = await command({ kind: 'portrait', purseId: purse.id, portrait })
      // Any other status is no failure here: the portrait is waiting. With `live` the user is told
      // to retry the sync, without it to submit the turn.
      if (status === 'committed') toast.success(joined ? 'Portrait saved' : 'Portrait saved on this device')
      else if (live)
        toast.warning('Portrait kept on this device. It has not synced to the campaign. Open Multiplayer to retry.')
      else toast('Portrait queued for your turn. Submit the turn to sync it.')
    }, failed)
  }
  // Goes past useAction, so the label of the file button doesn't change to "Saving…" meanwhile.
  const takeDefault = () =>
    reportFailure(() => command({ kind: 'portrait', purseId: purse.id, portrait: defaultPortrait }), failed)
  // The default button is left out when there is no portrait or it already is the default, as it
  // would change nothing.
  return (
    <div className="flex flex-wrap items-center gap-3">
      <AccountPicture account={purse} />
      <label className={buttonClass('secondary', 'focus-within:outline-3 focus-within:outline-(--focus)')}>
        {isSaving ? 'Saving…' : 'Choose portrait'}
        <input
          type="file"
          accept="image/png,image/jpeg,image/webp"
          className="read-aloud"
          disabled={isSaving}
          onChange={({ currentTarget }) => void choose(currentTarget)}
        />
      </label>
      {purse.portrait && purse.portrait !== defaultPortrait && (
        <Button variant="ghost" onClick={() => void takeDefault()}>
          Use default artwork
        </Button>
      )}
    </div>
  )
}
