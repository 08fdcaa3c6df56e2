import { clsx } from 'clsx'
import { useIsPrinting } from '../use-is-printing.ts'

interface PrintedTextProps {
  value: string | number | readonly string[] | undefined
  className: string | undefined
}

/** Stands on paper for the field before it, which shows only as much of its text as it has room for. */
export function PrintedText({ value, className }: PrintedTextProps) {
  const isPrinting = useIsPrinting()
  return isPrinting && value ? <span className={clsx('input printed-text', className)}>{value}</span> : null
}
