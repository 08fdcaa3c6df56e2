import { useEffect, useRef, useState } from 'react'

interface HeardHitPointsProps {
  name: string
  hp: number
  max: number
  temporary?: number
}

/**
 * Stands beside the buttons that take or give hit points, and says what is left after each press: the figures lie
 * elsewhere. What is typed into a field is heard there.
 */
export function HeardHitPoints({ name, hp, max, temporary = 0 }: HeardHitPointsProps) {
  const place = useRef<HTMLParagraphElement>(null)
  const text = `${name}: ${hp} of ${max} hit points${temporary > 0 ? `, ${temporary} temporary` : ''}`
  const last = useRef(text)
  const [heard, setHeard] = useState('')
  useEffect(() => {
    if (last.current === text) return
    last.current = text
    const isBeside = place.current?.parentElement?.contains(document.activeElement)
    setHeard(isBeside ? text : '')
  }, [text])
  return (
    <p ref={place} role="status" className="read-aloud">
      {heard}
    </p>
  )
}
