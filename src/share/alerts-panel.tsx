/*
 * Lets the user switch notifications on or off for this device and download a diagnostic report.
 * Both actions are asynchronous and report in the same hint line, so the later result replaces the
 * earlier one. The switch follows the answer to the change, not the press. The section on
 * background alerts is fixed text with a disabled button and shares no state with the rest.
 */
import { Bell } from 'lucide-react'
import { useState } from 'react'
import { failureText } from '#platform/failure-text.ts'
import { downloadDiagnostics } from '#platform/diagnostics.ts'
import { noticesEnabled, setNoticesEnabled } from '#platform/notices.ts'
import { Button } from '#ui/controls/button.tsx'
import { SwitchRow } from '#ui/controls/switch-row.tsx'

/** At another address, browsers refuse without asking anybody. */
const isPlain = globalThis.isSecureContext === false
const onlySecure = 'Browsers allow notifications only on a secure (https) address.'

/** What this device tells of the room while the user looks elsewhere. */
export function AlertsPanel() {
  // The function itself is passed, so React calls it for the first render only. After that,
  // `change` alone moves the switch.
  const [isOn, setOn] = useState(noticesEnabled)
  const [hint, setHint] = useState(
    isPlain
      ? onlySecure
      : 'Receive notifications for messages, mode changes, and turns while Coinreckoner is running. Browser permission is required.',
  )
  const change = async (wanted: boolean) => {
    const on = await setNoticesEnabled(wanted)
    // The answer may differ from the wish: with `wanted` true and `on` false, the switch stays off
    // and the hint gives the reason.
    setOn(on)
    // Only a refused wish to switch on counts as a failure. Switching off goes to the other
    // branch.
    if (wanted && !on) setHint(isPlain ? onlySecure : 'This browser did not allow notifications.')
    else setHint(on ? 'Notifications are on for this browser on this device.' : 'Notifications are off.')
  }
  const download = async () => {
    try {
      // A falsy answer is no error: the hint simply stays as it was.
      if (await downloadDiagnostics()) setHint('Diagnostic report downloaded.')
    } catch (error) {
      setHint(failureText(error, 'The bug report could not be sent.'))
    }
  }
  return (
    <div className="grid justify-items-start gap-4">
      <BackgroundPushToggle />
      <div className="w-full">
        <SwitchRow
          label="Alerts while the app is open"
          checked={isOn}
          onChange={(wanted) => void change(wanted)}
          hint={<span role="status">{hint}</span>}
        />
      </div>
      <Button variant="secondary" onClick={() => void download()}>
        Download diagnostic report
      </Button>
    </div>
  )
}

/** What would reach a closed page; the server offers nothing of the kind. */
function BackgroundPushToggle() {
  return (
    <div className="grid justify-items-start gap-2">
      <h2 className="font-semibold">Background message alerts</h2>
      <p role="status" className="small hint">
        Nothing reaches you here while the page is closed. Keep it open, and switch on the alerts below.
      </p>
      <Button variant="secondary" disabled>
        <Bell className="ico" aria-hidden />
        Enable background alerts
      </Button>
    </div>
  )
}
