/*
 * Finds out from the account service whether this site wants a proof, and draws nothing until a
 * site key arrives. The key starts the second effect, which loads the outside script and puts its
 * widget into the container. The solved token lands in a ref, and the parent reads it through the
 * handle when it needs it.
 */
import { type Ref, useEffect, useImperativeHandle, useRef, useState } from 'react'
import { whileWanted } from '#platform/while-wanted.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { type HumanCheckService, loadHumanCheckScript } from './human-check-script.ts'

export interface HumanCheckHandle {
  /** Empty until the check is solved. */
  token(): string
  /**
   * False as well while the service hasn't answered yet, or when asking it failed.
   */
  required(): boolean
  reset(): void
}

interface HumanCheckProps {
  action: 'signin' | 'signup' | 'recover'
  ref: Ref<HumanCheckHandle>
}

/** Asks for a proof that a person is signing in, on sites that want one. */
export function HumanCheck({ action, ref }: HumanCheckProps) {
  const [siteKey, setSiteKey] = useState<string>()
  const [error, setError] = useState('')
  const container = useRef<HTMLDivElement>(null)
  const widget = useRef<{ service: HumanCheckService; id: string }>(undefined)
  const token = useRef('')

  useImperativeHandle(
    ref,
    () => ({
      token: () => token.current,
      required: () => siteKey !== undefined,
      // Forgets the token at once, so a caller can't read the old one while the widget starts
      // over. Before the widget is drawn, that is all it does.
      reset: () => {
        token.current = ''
        widget.current?.service.reset(widget.current.id)
      },
    }),
    [siteKey],
  )

  useEffect(
    () =>
      whileWanted(
        () => accountRequest('human-check'),
        ({ required, siteKey: key }) => required && setSiteKey(key),
        // Who can't ask can't sign in either, and is told so there.
        () => {},
      ),
    [],
  )

  useEffect(() => {
    if (!siteKey) return undefined
    // The script may arrive after the clean-up has run. Drawing then would leave a widget that
    // nothing removes.
    let isOpen = true
    const fail = () => {
      token.current = ''
      setError('The human check could not load. Check your connection and reload the page.')
      // Tells the service that the fault is already shown here.
      return true
    }
    const show = (service: HumanCheckService) => {
      const element = container.current
      if (!isOpen || !element) return
      const id = service.render(element, {
        sitekey: siteKey,
        action,
        theme: 'auto',
        size: element.clientWidth < 300 ? 'compact' : 'flexible',
        callback: (solved) => {
          token.current = solved
          setError('')
        },
        'expired-callback': () => {
          token.current = ''
        },
        'error-callback': fail,
      })
      widget.current = { service, id }
    }
    loadHumanCheckScript().then(show, () => isOpen && fail())
    return () => {
      isOpen = false
      token.current = ''
      widget.current?.service.remove(widget.current.id)
      widget.current = undefined
    }
  }, [siteKey, action])

  if (siteKey === undefined) return null
  return (
    <>
      <div ref={container} />
      <ErrorLine>{error}</ErrorLine>
    </>
  )
}
