import { useLocation } from '@tanstack/react-router'
import { Check, CircleAlert, X } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { toast, Toaster } from 'sonner'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'

const icons = {
  success: <Check className="ico" aria-hidden />,
  error: <CircleAlert className="ico" aria-hidden />,
  close: <X className="ico" aria-hidden />,
}

/** Where short messages appear. They belong to the screen that sent them, and leave with it. */
export function RouteToaster() {
  const { appearance } = usePreferences().prefs
  const address = useLocation({ select: ({ href }) => href })
  const last = useRef(address)
  useEffect(() => {
    if (last.current === address) return
    last.current = address
    for (const message of toast.getToasts()) {
      if (!('type' in message) || message.type !== 'loading') toast.dismiss(message.id)
    }
  }, [address])
  return (
    <Toaster
      theme={appearance}
      position="top-center"
      closeButton
      duration={4000}
      icons={icons}
      toastOptions={{ unstyled: true, className: 'toast' }}
    />
  )
}
