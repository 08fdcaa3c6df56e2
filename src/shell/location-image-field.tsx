/*
 * Lets somebody choose, replace or remove a picture, and hands it to the form as a string that an
 * img can show. A chosen file is checked for its type, scaled by fitted and prepared by
 * pictureFromFile before onChange hears of it. The form owns the value; only the busy state and
 * the error are kept here.
 */
import { useId, useState } from 'react'
import { failureText } from '#platform/failure-text.ts'
import { pictureFromFile, refusePicture } from '#platform/picture-file.ts'
import { Button } from '#ui/controls/button.tsx'
import { FileButton } from '#ui/controls/file-button.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import './location-image-field.css'

const types = ['image/png', 'image/jpeg', 'image/webp']
/**
 * The bounds in pixels that fitted scales a picture into, keeping its proportions.
 */
const most = { width: 768, height: 600 }

interface LocationImageFieldProps {
  label: string
  value: string | undefined
  onChange: (image: string | undefined) => void
  /** True while an image is being prepared. */
  onBusyChange?: (isBusy: boolean) => void
  disabled?: boolean
}

/** The picture of a place, a shop, somebody or a property. */
export function LocationImageField(props: LocationImageFieldProps) {
  const { label, value, onChange, onBusyChange, disabled = false } = props
  const labelId = useId()
  const [isBusy, setBusy] = useState(false)
  const [error, setError] = useState('')
  // Tells the form as well as this field, so the two can't disagree. While it is true, both
  // buttons are disabled and no second choice can overtake the first.
  const showBusy = (next: boolean) => {
    setBusy(next)
    onBusyChange?.(next)
  }
  // Whatever is thrown on the way skips onChange, so the old picture stays and the fault becomes
  // the sentence below the field. The error of an earlier attempt is cleared first.
  const choose = async (file: File) => {
    setError('')
    showBusy(true)
    try {
      if (!types.includes(file.type)) await refusePicture(file, 'Choose a PNG, JPEG or WebP image.')
      onChange(await pictureFromFile(file, fitted, [0.8, 0.65, 0.5, 0.35, 0.2]))
    } catch (fault) {
      setError(failureText(fault, 'The image could not be read.'))
    } finally {
      // Runs after a failure too; otherwise the buttons would stay disabled and the form would go
      // on waiting.
      showBusy(false)
    }
  }
  return (
    <div role="group" aria-labelledby={labelId} className="image-field">
      <span id={labelId} className="label">
        {label}
      </span>
      {value && <img src={value} alt={`${label} preview`} />}
      <div className="flex flex-wrap items-center gap-x-4 gap-y-2">
        <FileButton
          label={label}
          accept={types.join(',')}
          disabled={isBusy || disabled}
          onChoose={(file) => void choose(file)}
        >
          {value ? 'Choose another image' : 'Choose image'}
        </FileButton>
        {value && (
          <Button variant="ghost" disabled={isBusy || disabled} onClick={() => onChange(undefined)}>
            Remove image
          </Button>
        )}
        <span role="status" className="small hint">
          {isBusy && 'Preparing image…'}
        </span>
      </div>
      <ErrorLine>{error}</ErrorLine>
      <p className="small hint">Players can see this image. PNG, JPEG or WebP, up to 10 MB.</p>
    </div>
  )
}

function fitted({ width, height }: { width: number; height: number }) {
  // The 1 keeps small pictures from being enlarged: 400 × 300 stays as it is, while 600 × 1200 is
  // halved to 300 × 600.
  const scale = Math.min(1, most.width / width, most.height / height)
  // A very flat picture would round to nothing: 10,000 × 5 is scaled by 0.0768, which makes the
  // height 0.384, so it is raised to 1 and the result is 768 × 1.
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) }
}
