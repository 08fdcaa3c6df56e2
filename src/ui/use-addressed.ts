import { useLocation } from '@tanstack/react-router'
import { useEffect } from 'react'

/** Whether the page's address ends in the id of an element, which then comes into view as soon as it is there. */
export function useAddressed(id: string | undefined): boolean {
  const isAddressed = useLocation({ select: ({ hash }) => id !== undefined && hash === id })
  useEffect(() => {
    if (!isAddressed || id === undefined) return undefined
    const frame = requestAnimationFrame(() => document.getElementById(id)?.scrollIntoView({ block: 'start' }))
    return () => cancelAnimationFrame(frame)
  }, [isAddressed, id])
  return isAddressed
}
