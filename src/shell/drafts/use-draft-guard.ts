import { useBlocker } from '@tanstack/react-router'
import { createContext, use, useEffect, useEffectEvent, useRef } from 'react'
import { sameCanonical } from '#model/base/canonical-json.ts'
import { noteHalfWritten } from '#rooms/hand-back.ts'
import { usePaneSide } from '../panes/pane-side.ts'
import { mayGo, type OpenDraft, openDrafts, registerDraft } from './open-drafts.ts'

interface Place {
  pathname: string
  search: object
}

/** The other pane is no reason to ask. */
const isSameScreen = (a: Place, b: Place) =>
  a.pathname === b.pathname && sameCanonical({ ...a.search, beside: undefined }, { ...b.search, beside: undefined })

/** Forms in here stay on the page whatever else their screen shows: only another screen takes them away. */
export const StayingDraftsContext = createContext(false)

/** Shows the section with the forms in here, for whoever keeps editing while they look at another one. */
export const ShowDraftsContext = createContext<() => void>(() => {})

/**
 * Whatever would take away what isn't saved yet asks first. The subject names it, as in "shop schedule". A seat in a room
 * ends without a question: whoever loses it is handed back what they wrote, the `text`. Every form has `useDraft`, which
 * keeps it on the device, too; lint lets through what is no form, such as a recovery key or a running transition.
 */
export function useDraftGuard(
  dirty: boolean,
  subject: string,
  text = '',
  ask?: OpenDraft['ask'],
  { giveUp, wait, isHeld }: Pick<OpenDraft, 'giveUp' | 'wait' | 'isHeld'> = {},
): void {
  const side = usePaneSide()
  const stays = use(StayingDraftsContext)
  const show = useEffectEvent(use(ShowDraftsContext))
  const draft = useRef<OpenDraft>(undefined)
  useBlocker({
    disabled: !dirty,
    enableBeforeUnload: false,
    shouldBlockFn: async ({ current, next }) => {
      const lost = openDrafts().filter(
        (each) =>
          each.side === side && !(each.stays ? current.pathname === next.pathname : isSameScreen(current, next)),
      )
      return lost.some((each) => each === draft.current) && !(await mayGo(lost, 'screen'))
    },
  })
  useEffect(() => {
    if (!dirty) return undefined
    draft.current = { subject, side, stays, ask, giveUp, wait, isHeld, show: () => show() }
    const release = registerDraft(draft.current)
    // The router of a second pane isn't asked when the page closes.
    const stay = (event: BeforeUnloadEvent) => event.preventDefault()
    window.addEventListener('beforeunload', stay)
    return () => {
      release()
      window.removeEventListener('beforeunload', stay)
    }
  }, [dirty, subject, side, stays, ask, giveUp, wait, isHeld])
  useEffect(() => (dirty && text.trim() ? noteHalfWritten({ subject, text }) : undefined), [dirty, subject, text])
}
