import { useRef } from 'react'

/**
 * For the field of a maximum: whoever had all of the old one has all of the new one, and whoever had less keeps it. That is
 * known before the typing: on the way from 10 to 75, the maximum of somebody with 7 hit points is 7.
 */
export function useFullTotal() {
  const wasFull = useRef(false)
  return {
    onFocus: (total: number, max: number): void => {
      wasFull.current = total === max
    },
    /** What is there once the maximum is `next`. */
    follow: (total: number, max: number, next: number): number => (wasFull.current && total === max ? next : total),
  }
}
