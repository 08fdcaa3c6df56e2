import { clsx } from 'clsx'
import { Button, type ButtonProps } from './button.tsx'

/** A square button that shows only an icon; its label is what it is called. */
export function IconButton({ label, className, ...rest }: ButtonProps & { label: string }) {
  return <Button variant="ghost" aria-label={label} className={clsx('btn--square', className)} {...rest} />
}
