import { ChevronDown } from 'lucide-react'
import type { ComponentProps } from 'react'

interface FoldButtonProps extends ComponentProps<'button'> {
  isOpen: boolean
  onFold: (isOpen: boolean) => void
}

/** Unfolds something that a `FoldSection` or a `Disclosure` can't hold, such as another row of a table. */
export function FoldButton({ isOpen, onFold, children, ...rest }: FoldButtonProps) {
  return (
    <button type="button" aria-expanded={isOpen} onClick={() => onFold(!isOpen)} {...rest}>
      {children}
      <ChevronDown className="ico disclosure-chevron" aria-hidden />
    </button>
  )
}
