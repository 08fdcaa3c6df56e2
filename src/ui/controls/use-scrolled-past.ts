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
  return {
    onPointerDown: () => {
      before.current = value
      isPinch.current = false
    },
    onTouchMove: ({ touches }: TouchEvent) => {
      isPinch.current ||= touches.length > 1
    },
    onPointerUp: (event: PointerEvent<HTMLInputElement>) => (isPinch.current ? goBack(before.current) : settle(event)),
    onPointerCancel: () => goBack(before.current),
  }
}
