import { useRef } from 'react'

/** For a slider: Chrome moves it to where a thumb touches it, also when that scrolls the page. Then it has to go back. */
export function useScrolledPast(value: number, goBack: (value: number) => void) {
  const before = useRef(value)
  return {
    onPointerDown: () => {
      before.current = value
    },
    onPointerCancel: () => goBack(before.current),
  }
}
