import { Search } from 'lucide-react'
import { TextInput, type TextInputProps } from './text-input.tsx'

interface SearchFieldProps extends Omit<TextInputProps, 'onChange'> {
  label: string
  onChange: (text: string) => void
}

/** Filters what stands below it. */
export function SearchField({ label, onChange, ...rest }: SearchFieldProps) {
  return (
    <span className="search">
      <Search className="ico" aria-hidden />
      <TextInput
        type="search"
        aria-label={label}
        {...rest}
        onChange={({ currentTarget }) => onChange(currentTarget.value)}
      />
    </span>
  )
}
