/*
 * Draws the bar for acting on many selected holdings at once, and the dialog that asks for a
 * recipient before a bulk give. The parent owns the selection: it comes in as `selected`, ticks go
 * back through `onTick`, and `onFinished` asks for it to end. Give opens the dialog, which hands
 * back the holdings of its plan, while moving to the pool and removing go through their confirm
 * functions. Each of the three ends in a promise of a boolean, and only true leaves the selection.
 */
import { X } from 'lucide-react'
import { useEffect, useEffectEvent, useState } from 'react'
import { useRoomLink } from '#ledger/use-ledger.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { FootBar } from '#shell/frame/foot-bar.tsx'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'
import { Form } from '#ui/controls/form.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { type Recipient, useGiveRecipients } from '../../give-recipients.ts'
import { newBulkRun, planBulk } from './bulk-run.ts'
import { bulkSummary, confirmBulkPool, confirmBulkRemove, countHidden } from './confirm-bulk.ts'
import { countOfEntries, runBulkAction, useBulkProgress, useIsBulkRunning } from './run-bulk-action.ts'

interface SelectionBarProps {
  /** What the filters let through. */
  shown: readonly Holding[]
  /**
   * Can hold entries that the filters hide. The actions get all of them, which is why the count of
   * hidden ones is told.
   */
  selected: readonly Holding[]
  /**
   * Leaves Give as the only action; the other two are not drawn.
   */
  readOnly: boolean
  onTick: (ids: readonly string[], isTicked: boolean) => void
  onFinished: () => void
}

/** What can be done with all that is selected. */
export function SelectionBar({ shown, selected, readOnly, onTick, onFinished }: SelectionBarProps) {
  const [isGiving, setGiving] = useState(false)
  const isRunning = useIsBulkRunning()
  const progress = useBulkProgress()
  const hidden = countHidden(selected, shown)
  // Blocks the action buttons for an empty selection and during a run, so that no second run is
  // started with them.
  const isIdle = selected.length === 0 || isRunning
  const ids = new Set(selected.map(({ id }) => id))
  const shownIds = shown.map(({ id }) => id)
  // On false the bar and the ticks stay as they are, so the same selection can be tried again.
  const finish = async (done: Promise<boolean>) => {
    if (await done) onFinished()
  }
  // Calls the newest `onFinished`, though the listener below is added only once. A plain closure
  // in that effect would keep the callback of the first render.
  const leaveOnEscape = useEffectEvent(({ key, defaultPrevented, target }: KeyboardEvent) => {
    // Menus and dialogs have their own use for it, and so has a search.
    const isSearch = target instanceof HTMLInputElement && target.type === 'search' && target.value !== ''
    // An empty search field lets Escape through, and so ends the selection; one with text in it
    // keeps the key.
    if (key === 'Escape' && !defaultPrevented && !isSearch) onFinished()
  })
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => leaveOnEscape(event)
    document.addEventListener('keydown', onKeyDown)
    // Removal goes by identity, so it needs the very function that was added.
    return () => document.removeEventListener('keydown', onKeyDown)
  }, [])
  return (
    <FootBar label="Selected items" role="region" className="selection">
      <div className="selected">
        <CheckboxRow
          label="Select everything shown"
          checked={shownIds.length > 0 && shownIds.every((id) => ids.has(id))}
          onChange={(isTicked) => onTick(shownIds, isTicked)}
        />
        <p className="small hint" role="status">
          {progress || `${selected.length} selected${hidden > 0 ? `, ${hidden} not shown` : ''}`}
        </p>
        <IconButton label="Leave the selection" onClick={onFinished}>
          <X className="ico" aria-hidden />
        </IconButton>
      </div>
      <Button disabled={isIdle} onClick={() => setGiving(true)}>
        Give
      </Button>
      {!readOnly && (
        <>
          <Button variant="secondary" disabled={isIdle} onClick={() => void finish(confirmBulkPool(selected, shown))}>
            Move to pool
          </Button>
          <Button variant="danger" disabled={isIdle} onClick={() => void finish(confirmBulkRemove(selected, shown))}>
            Remove
          </Button>
        </>
      )}
      {isGiving && (
        <BulkGiveDialog
          holdings={selected}
          shown={shown}
          onClose={() => setGiving(false)}
          onGive={(holdings, to) => void finish(runBulkAction(newBulkRun('give', holdings, to)))}
        />
      )}
    </FootBar>
  )
}

interface BulkGiveDialogProps {
  holdings: readonly Holding[]
  /** What the list shows. */
  shown: readonly Holding[]
  onClose: () => void
  onGive: (holdings: readonly Holding[], to: Recipient) => void
}

/** Asks who gets what was selected. */
function BulkGiveDialog({ holdings, shown, onClose, onGive }: BulkGiveDialogProps) {
  // Without recipients the form gives way to the roster error or, if there is none, to a plain
  // sentence.
  const { recipients, rosterError } = useGiveRecipients()
  const [chosenId, setChosenId] = useState('')
  const { joined } = useRoomLink()
  // Can be undefined, so the plan takes `to?.id` and sending checks for it again.
  const to = chosenOrOnly(recipients, chosenId)
  // Worked out on each render, so the summary and the count on the button follow the chosen
  // recipient.
  const plan = planBulk('give', holdings, { toId: to?.id })
  return (
    <ThemedDialog open onOpenChange={onClose} title="Give selected items">
      {recipients.length > 0 ? (
        <Form
          className="grid gap-3"
          onSend={() => {
            if (!to) return
            // The dialog closes before the run starts, and the bar then shows the progress. `plan`
            // and `to` belong to this render, so closing does not lose them.
            onClose()
            onGive(plan.ok, to)
          }}
        >
          <SelectField
            label="Give to"
            required
            aria-label="Give selected items to"
            data-autofocus
            options={recipients}
            value={to?.id}
            onChange={setChosenId}
          />
          <p className="small hint whitespace-pre-line">
            {bulkSummary(
              plan,
              `The whole quantity of each entry moves.${joined ? ' The party chat shows each transfer.' : ''}`,
              shown,
            )}
          </p>
          <DialogFoot>
            <Button type="submit" disabled={plan.ok.length === 0}>
              Give {countOfEntries(plan.ok.length)}
            </Button>
          </DialogFoot>
        </Form>
      ) : (
        <>{rosterError ? <ErrorLine>{rosterError}</ErrorLine> : <p>There is no one else to give to.</p>}</>
      )}
    </ThemedDialog>
  )
}
