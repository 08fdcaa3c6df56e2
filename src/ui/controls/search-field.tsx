import { Search } from 'lucide-react'
import { TextInput, type TextInputProps } from './text-input.tsx'

/** Filters what stands below it. */
export function SearchField({ label, ...rest }: TextInputProps & { label: string }) {
  return (
    <span className="search">
      <Search className="ico" aria-hidden />
      <TextInput type="search" aria-label={label} {...rest} />
    </span>
  )
}
