/*
 * Asks the DM, in a dialog, whether travellers who have reached the end of their route move in
 * now. The wording and both possible commands come from useArrival; useJourneyAction runs the
 * chosen one and supplies the busy state and the messages. Dismissing the dialog does the same as
 * pressing “Not yet”: it calls notYet and sends no command from here.
 */
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Journey } from '#model/records/party/journey.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { Button } from '#ui/controls/button.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { useArrival } from './arrival.tsx'
import { useJourneyAction } from './use-journey-action.ts'

interface ArrivalDialogProps {
  table: CampaignTable
  journey: Journey
  notYet: () => void
  /**
   * Handed to run together with the command, for stopping as well as for moving in.
   */
  onMoved: () => void
}

/** On the map, it asks as soon as the travellers are there. */
export function JourneyArrivalDialog({ table, journey, notYet, onMoved }: ArrivalDialogProps) {
  const { isBusy, error, notice, run } = useJourneyAction()
  // hasPlace picks both the label and the command of the main button, so the two have to switch
  // together.
  const { hasPlace, moveLabel, moveIn, stop, reached, terms } = useArrival({ table, journey })
  return (
    <ThemedDialog open onOpenChange={(isOpen) => !isOpen && notYet()} title={`${moveLabel}?`}>
      <div className="route-part">
        <p>{reached}</p>
        {terms}
        <p className="small hint">
          “Not yet” keeps the party on the road at the route&rsquo;s end, for an encounter at the gates or a detour. The
          question waits in the Review Inbox.
        </p>
        <FormMessages error={error} notice={notice} />
      </div>
      <DialogFoot>
        <Button variant="secondary" onClick={notYet}>
          Not yet
        </Button>
        <Button disabled={isBusy} onClick={() => void run(hasPlace ? moveIn : stop, onMoved)}>
          {hasPlace ? moveLabel : 'Stop the journey here'}
        </Button>
      </DialogFoot>
    </ThemedDialog>
  )
}
