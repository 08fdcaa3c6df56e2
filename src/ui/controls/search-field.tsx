/*
 * Draws a search box whose label is only read aloud. What is typed goes to the caller, which does
 * the filtering; nothing is kept here.
 */
import { Search } from 'lucide-react'
import { TextInput, type TextInputProps } from './text-input.tsx'

interface SearchFieldProps extends Omit<TextInputProps, 'onChange'> {
  label: string
  onChange: (text: string) => void
}

/** Filters what stands below it. */
export function SearchField({ label, ...rest }: SearchFieldProps) {
  return (
    <span className="search">
      <Search className="ico" aria-hidden />
      <TextInput type="search" aria-label={label} {...rest} />
    </span>
  )
}
