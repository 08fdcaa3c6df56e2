import { TextField } from '#ui/controls/text-field.tsx'

/** Why the DM changes something, for the campaign's history. */
export function ReasonField(props: { label: string; value: string; onChange: (reason: string) => void }) {
  return <TextField required maxLength={2000} {...props} />
}
