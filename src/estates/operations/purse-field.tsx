import { SearchSelectField } from '#ui/controls/search-select.tsx'

interface PurseFieldProps {
  label: string
  value: string
  purses: readonly { id: string; name: string }[]
  onChange: (purseId: string) => void
}

/** Who pays or gets something; nothing is sent before somebody is chosen. */
export function PurseField({ purses, ...rest }: PurseFieldProps) {
  return <SearchSelectField required {...rest} options={purses} />
}
