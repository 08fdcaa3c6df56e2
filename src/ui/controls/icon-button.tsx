import { classNames } from '../class-names.ts'
import { Button, type ButtonProps } from './button.tsx'

/** A square button that shows only an icon; its label is what it is called. */
export function IconButton({ label, className, ...rest }: ButtonProps & { label: string }) {
  return <Button variant="ghost" aria-label={label} className={classNames('btn--square', className)} {...rest} />
}
