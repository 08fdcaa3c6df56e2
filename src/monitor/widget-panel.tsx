/*
 * Renders the section that explains the home-screen widget and, where `ownerWidget()` yields a
 * plugin, the controls for it. The outer component settles once whether the page was opened
 * through the section's hash and hands that down. The inner one keeps the status last read and the
 * message of the last action. Status is read on mount, on app resume and after an action that
 * succeeded. The buttons all go through `run`, so they share one busy flag, one message line and
 * one way of telling a failure.
 */
import { LayoutGrid, ShieldCheck } from 'lucide-react'
import { useCallback, useEffect, useRef, useState } from 'react'
import { failureText } from '#platform/failure-text.ts'
import {
  type OwnerWidgetPlugin,
  type OwnerWidgetStatus,
  ownerWidget,
  widgetDisconnectText,
} from '#platform/phone-bridge.ts'
import { useAction } from '#shell/use-action.ts'
import { Button } from '#ui/controls/button.tsx'
import { connectOwnerWidget, endWidgetSession, onAppResume } from './owner-widget.ts'
import './widget-panel.css'

interface OwnerWidgetPanelProps {
  name: string
  email: string
}

/**
 * Serves as the element's id and as the hash that is compared on opening, so the two can't drift
 * apart. The heading's id is built from it as well.
 */
const panelId = 'home-screen-widget'

/** Puts the monitor onto the home screen of the owner's phone. */
export function OwnerWidgetPanel({ name, email }: OwnerWidgetPanelProps) {
  // Without a plugin only the explanation and the note about the update are rendered. `Controls`
  // is not mounted then, so nothing in it has to cope with a missing plugin.
  const widget = ownerWidget()
  const panel = useRef<HTMLElement>(null)
  // Read once, in the state initializer: a hash that changes later neither scrolls the page nor
  // moves the focus.
  const [isSought] = useState(() => window.location.hash === `#${panelId}`)
  useEffect(() => {
    if (isSought) panel.current?.scrollIntoView({ block: 'start' })
  }, [isSought])
  return (
    <section ref={panel} id={panelId} className="widget" aria-labelledby={`${panelId}-title`}>
      <header className="widget-head">
        <h2 id={`${panelId}-title`} className="heading">
          <LayoutGrid className="ico" aria-hidden />
          Home-screen Field monitor
        </h2>
        <p className="small">
          <span className="badge">
            <ShieldCheck className="ico" aria-hidden />
            Owner access
          </span>{' '}
          <strong>{name}</strong> <span className="hint">{email}</span>
        </p>
      </header>
      <div className="widget-words small">
        <p>
          Add the green terminal widget to your Android home screen for service checks, account activity, app analytics,
          monitoring logs, task timers and daily reports. Scroll inside the main widget for details. The separate 4×1
          companion has two configurable summaries and two toolbar actions, with independent presets and appearance for
          each instance.
        </p>
        <p>
          Readings are dated. Android requests background checks about every 30 minutes and may delay them to save
          battery. Backend collection continues every 30 minutes even when your phone is asleep, offline or closed; tap
          Refresh to check directly from the home screen. Your last dated reading stays visible while refreshing.
          Provider data may be cached for five minutes. Unconnected Cloudflare traffic stays labeled.
        </p>
        <p>
          Your name and private totals will be visible on your home screen. The widget keeps its own owner session
          (valid for a year), so signing out of the app, switching accounts, updating the app or removing and re-adding
          widgets does not stop it; only Disconnect widget, losing owner access or a reset of the phone’s encryption key
          ends it. Server-revoked access clears on its next server check. While no widget is placed, no background
          checks run.
        </p>
      </div>
      {widget ? (
        <Controls widget={widget} isSought={isSought} />
      ) : (
        <p>Install the Android update with Field monitor support to use these controls.</p>
      )}
    </section>
  )
}

interface ControlsProps {
  widget: OwnerWidgetPlugin
  /** The page was opened for the widget. */
  isSought: boolean
}

/** Does something with the widget, and says what came of it. */
type WidgetAction = () => Promise<string>

function Controls({ widget, isSought }: ControlsProps) {
  // Undefined until the first read has come back, which is not the same as being disconnected: the
  // page says that it is still checking.
  const [status, setStatus] = useState<OwnerWidgetStatus>()
  const { isBusy, whileBusy } = useAction()
  const [message, setMessage] = useState('')
  const connectButton = useRef<HTMLButtonElement>(null)

  // A failed read ends in the message line and leaves the status as it was, so callers may drop
  // the promise. The callback changes only with `widget`; a new one at each render would make the
  // effect below read the status over and over.
  const readStatus = useCallback(
    () =>
      widget
        .status()
        .then(setStatus, () => setMessage('Widget controls are unavailable. Reopen the app to try again.')),
    [widget],
  )
  useEffect(() => {
    void readStatus()
    // A widget is placed or removed outside this page, so what was read before may be outdated
    // when the app comes back. The value returned here is the effect's cleanup.
    return onAppResume(() => void readStatus())
  }, [readStatus])

  // Compared with `false` on purpose: while the status is undefined, neither the hint about
  // connecting nor the focus may act as if the widget were known to be disconnected.
  const isDisconnected = status?.connected === false
  useEffect(() => {
    // The section has been scrolled to its start already; an ordinary focus could scroll again to
    // bring the button into view.
    if (isSought && isDisconnected) connectButton.current?.focus({ preventScroll: true })
  }, [isSought, isDisconnected])

  // An action returns its text instead of setting it. The old message goes first, so that it
  // doesn't stand beside the action that is running, and the status is read again afterwards
  // because connecting or disconnecting changes which buttons are enabled. A rejected action ends
  // in the message line too.
  const run = (action: WidgetAction) =>
    whileBusy(async () => {
      setMessage('')
      try {
        setMessage(await action())
        setStatus(await widget.status())
      } catch (fault) {
        setMessage(failureText(fault, 'Widget action could not finish.'))
      }
    })

  // Until a status is there, everything counts as absent: refreshing and disconnecting are
  // disabled, no instance has a button, and the two add buttons answer with the manual way.
  const { connected = false, pinSupported = false, mainWidgets = [], companions = [] } = status ?? {}
  // The label is also the React key, which the buttons mapped from widget ids need. Since the id
  // is part of the label, two instances such as 7 and 9 get keys of their own.
  const action = (label: string, act: WidgetAction, isOff = false) => (
    <Button key={label} variant="secondary" disabled={isBusy || isOff} onClick={() => void run(act)}>
      {label}
    </Button>
  )
  const configure = async (widgetId: number) => {
    await widget.configure({ widgetId })
    return ''
  }
  const lastEnd = widgetDisconnectText(status)
  return (
    <>
      <p role="status">
        {status
          ? `${connected ? 'Connected' : 'Not connected'} · ${status.installed} on home screen`
          : 'Checking widget…'}
      </p>
      {isDisconnected && (
        <p className="small hint">
          {lastEnd && `Last disconnected: ${lastEnd}. `}Tap Connect widget to give the home-screen widget its own owner
          session.
        </p>
      )}
      <div className="flex flex-wrap gap-2">
        <Button
          ref={connectButton}
          disabled={isBusy}
          onClick={() =>
            void run(async () => {
              await connectOwnerWidget(widget)
              return 'Owner access verified. Add the widget below, or refresh one already on your home screen.'
            })
          }
        >
          {connected ? 'Reconnect owner account' : 'Connect widget'}
        </Button>
        {action('Add to home screen', async () => {
          // Where pinning isn't supported, the plugin isn't called and the user is told how to
          // place the widget by hand.
          if (!pinSupported)
            return 'Long-press your home screen, choose Widgets, then Coinreckoner Field monitor. Drag it into place.'
          // `requested` only tells that the launcher took the request. The user still has to
          // confirm it, so the count that is read right after this may not include the new widget;
          // the read on app resume catches up.
          const { requested } = await widget.pin()
          return requested
            ? 'Confirm Add in Android’s home-screen prompt. This does not place it automatically.'
            : 'Your launcher did not accept the request. Add Coinreckoner Field monitor from its Widgets menu.'
        })}
        {action('Add 4×1 companion', async () => {
          if (!pinSupported)
            return 'Long-press your home screen, choose Widgets, then Coinreckoner 4×1 companion. Configure its summaries and actions after placing it.'
          const { requested } = await widget.pin({ kind: 'companion' })
          return requested
            ? 'Confirm Add to place the 4×1 companion. Tap its Settings action to choose summaries and controls. Owner access is only needed for private readings.'
            : 'Add Coinreckoner 4×1 companion from your launcher’s Widgets menu.'
        })}
        {action('Refresh widget list', async () => {
          // Both kinds have to be detected for the good news: if only one of them is, the text
          // about retrying is shown.
          const { mainAvailable, companionAvailable } = await widget.refreshRegistration()
          return mainAvailable && companionAvailable
            ? 'Android detects both Coinreckoner widgets. Close and reopen your home screen’s Widgets menu. You can also use Add 4×1 companion here.'
            : 'Android has not detected both widget types yet. Open Coinreckoner again after the update finishes, then retry. Your saved data and placed widgets are preserved.'
        })}
        {mainWidgets.map((widgetId) => action(`Field monitor ${widgetId} appearance`, () => configure(widgetId)))}
        {companions.map((widgetId) => action(`Configure companion ${widgetId}`, () => configure(widgetId)))}
        {action(
          'Refresh widget',
          async () => {
            await widget.refresh()
            return 'Widget refreshed. Return to your home screen to see the latest reading.'
          },
          !connected,
        )}
        {action(
          'Disconnect widget',
          async () => {
            await endWidgetSession(widget)
            return 'Widget disconnected and private readings cleared.'
          },
          !connected,
        )}
      </div>
      <p role="status" className="widget-message empty:hidden">
        {message}
      </p>
    </>
  )
}
