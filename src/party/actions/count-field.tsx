import { useState } from 'react'
import { clamp } from '#model/base/clamp.ts'
import { wholeNumberIn } from '#model/base/text.ts'
import { TextInput } from '#ui/controls/text-input.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'

interface CountFieldProps {
  label: string
  count: number
  most: number
  onCount: (count: number) => void
}

/** How many of a stack. It keeps what is typed, and says so where another number counts in its place. */
export function CountField({ label, count, most, onCount }: CountFieldProps) {
  const [typed, setTyped] = useState(String(count))
  const countOf = (text: string) => wholeNumberIn(text, 1, most) ?? clamp(Math.floor(Number(text)) || 1, 1, most)
  // The count can be changed elsewhere, too, such as by a button for all of them.
  const shown = countOf(typed) === count ? typed : String(count)
  const isFault = shown !== '' && wholeNumberIn(shown, 1, most) === undefined
  return (
    <>
      <TextInput
        type="number"
        className="input--count"
        aria-label={label}
        aria-invalid={isFault}
        min={1}
        max={most}
        value={shown}
        onFocus={({ currentTarget }) => currentTarget.select()}
        onChange={({ currentTarget: { value } }) => {
          setTyped(value)
          onCount(countOf(value))
        }}
        // An empty field is somebody who types another number.
        onBlur={() => setTyped(shown || String(count))}
      />
      {isFault && (
        <div className="basis-full">
          <ErrorLine role="status">
            Type a whole number from 1 to {most}. Until then, it counts as {count}.
          </ErrorLine>
        </div>
      )}
    </>
  )
}
