import { Search } from 'lucide-react'
import type { ComponentPropsWithRef } from 'react'
import { TextInput } from './text-input.tsx'

/** Filters what stands below it. */
export function SearchField({ label, ...rest }: ComponentPropsWithRef<'input'> & { label: string }) {
  return (
    <span className="search">
      <Search className="ico" aria-hidden />
      <TextInput type="search" aria-label={label} {...rest} />
    </span>
  )
}
