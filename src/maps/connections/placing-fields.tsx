import { Button } from '#ui/controls/button.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { type ConnectionFormProps, percents } from './connection-form.ts'

export type Visibility = 'party' | 'dm'

interface PlacingFieldsProps extends Pick<ConnectionFormProps, 'point' | 'begin' | 'only'> {
  visibility: Visibility
  setVisibility: (visibility: Visibility) => void
  label: string
  hint: string
  /** What players need to see it. */
  shared: string
  /** Stands on the button that lets the DM tap the map. */
  choose: string
}

/** Who sees what is being placed, and where on the map it stands. */
export function PlacingFields(props: PlacingFieldsProps) {
  const { label, hint, shared, choose, point, begin, only, visibility, setVisibility } = props
  return (
    <>
      <SelectField
        label={label}
        hint={hint}
        options={{ party: shared, dm: 'DM only' }}
        value={visibility}
        onChange={setVisibility}
      />
      {!only && (
        <div className="map-position">
          <Button variant="outline" onClick={begin}>
            {choose}
          </Button>
          {point && <p>Position: {percents(point)}</p>}
        </div>
      )}
    </>
  )
}
