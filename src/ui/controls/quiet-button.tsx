import { Button, type ButtonProps } from './button.tsx'

/** Off, it keeps the focus: whoever uses the keyboard goes on where they were. */
export function QuietButton({ isOff, onClick, ...rest }: ButtonProps & { isOff: boolean }) {
  return <Button {...rest} aria-disabled={isOff} onClick={isOff ? undefined : onClick} />
}
