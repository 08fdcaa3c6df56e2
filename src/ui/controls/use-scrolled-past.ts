import { type PointerEvent, type TouchEvent, useRef } from 'react'

/**
 * For a slider: Chrome moves it to where a thumb touches it, also when that scrolls the page, or two fingers enlarge it.
 * Then it has to go back.
 */
export function useScrolledPast(
  value: number,
  goBack: (value: number) => void,
  settle: (event: PointerEvent<HTMLInputElement>) => void,
) {
  const before = useRef(value)
  const isPinch = useRef(false)
  const isHeld = useRef(false)
  const props = {
    onPointerDown: () => {
      before.current = value
      isPinch.current = false
      isHeld.current = true
    },
    onTouchMove: ({ touches }: TouchEvent) => {
      isPinch.current ||= touches.length > 1
    },
    onPointerUp: (event: PointerEvent<HTMLInputElement>) => {
      isHeld.current = false
      if (isPinch.current) goBack(before.current)
      else settle(event)
    },
    onPointerCancel: () => {
      isHeld.current = false
      goBack(before.current)
    },
  }
  return { isHeld, props }
}
