import type { ComponentProps, FocusEvent, MouseEvent, PointerEvent } from 'react'

/** The field that a finger or the mouse came to from elsewhere, until it is lifted. */
let arrivedAt: HTMLInputElement | undefined

/** Who taps a figure and types replaces it, wherever the thumb came down. A second tap places the caret. */
export const selectOnArrival = ({ onFocus, onClick }: ComponentProps<'input'>) => ({
  onPointerDown: ({ currentTarget }: PointerEvent<HTMLInputElement>) => {
    arrivedAt = document.activeElement === currentTarget ? undefined : currentTarget
  },
  onFocus: (event: FocusEvent<HTMLInputElement>) => {
    event.currentTarget.select()
    onFocus?.(event)
  },
  onMouseUp: (event: MouseEvent<HTMLInputElement>) => {
    // WebKit would put the caret where the mouse is, after all that is told of the click.
    if (arrivedAt === event.currentTarget) event.preventDefault()
  },
  onClick: (event: MouseEvent<HTMLInputElement>) => {
    const { currentTarget } = event
    // A finger places it after the focus. Whoever drew over some figures wants just these.
    if (arrivedAt === currentTarget && currentTarget.selectionStart === currentTarget.selectionEnd)
      currentTarget.select()
    arrivedAt = undefined
    onClick?.(event)
  },
})
