import { useEffect, useRef, useState } from 'react'
import { sameParts } from '#model/base/same-parts.ts'
import { countOf } from '#model/base/text.ts'
import { LinkButton } from '#ui/controls/text-button.tsx'
import { isWorthTold, type PastedGoods } from './pasted-goods.ts'

const nameOf = ({ name }: PastedGoods) => name

interface PastedWaitingProps {
  inFields: PastedGoods
  waiting: readonly PastedGoods[]
  /** Who gets one, where each has its own owner. */
  ownerOf?: (good: PastedGoods) => string | undefined
  /** While one is being added. */
  isBusy: boolean
  /** Whether the one in the fields is there already: somebody decides about it alone. */
  isThere?: boolean
  /** What the campaign lacks of it, if anything: of a list that is pasted each month, most is there. */
  lacking?: (good: PastedGoods) => PastedGoods | undefined
  /** Puts the first of these into the fields, and lets the others wait, as after a list is pasted. None: it is done with. */
  onTake: (goods: readonly PastedGoods[]) => void
}

/**
 * Shows what a pasted list was read as before it is added: nobody reads all that people write, so each thing comes into the
 * fields when it is pressed, and what has no value yet stands first. Not all of it may be wanted, such as what is there
 * already; and "Add all" sends the form for one after the other, until it asks for something.
 */
export function PastedWaiting({
  inFields,
  waiting,
  ownerOf,
  isBusy,
  isThere = false,
  lacking = (good) => good,
  onTake,
}: PastedWaitingProps) {
  /** What is left once the known is skipped: skipped again, a part of a number would shrink with each press. */
  const [rest, setRest] = useState<readonly PastedGoods[]>([])
  const all = useRef<{ form: HTMLFormElement | null; names: readonly string[] }>(undefined)
  useEffect(() => {
    // Another list that is pasted meanwhile is looked at first. What things are worth may be known later.
    const names = waiting.map(nameOf)
    if (isBusy || !all.current?.names.length || !sameParts(names, all.current.names.slice(1))) return
    all.current.names = names
    if (!isThere) all.current.form?.requestSubmit()
  }, [isBusy, isThere, waiting])
  if (waiting.length === 0) return null
  const goods = [inFields, ...waiting]
  const isRest = waiting.every((good) => rest.includes(good))
  const news = isRest ? goods : goods.flatMap((good) => lacking(good) ?? [])
  const known = goods.filter((good) => !news.includes(good)).length
  const shown = [...waiting.filter((good) => !isWorthTold(good)), ...waiting.filter(isWorthTold)]
  return (
    <div className="small col-span-full py-1">
      <p role="status" className="hint">
        {countOf(waiting.length, 'more pasted item')} to add after this one.{' '}
        <LinkButton onClick={() => onTake(waiting)}>Skip this one</LinkButton>
        {known > 0 && (
          <>
            {' · '}
            <LinkButton
              onClick={() => {
                setRest(news)
                onTake(news)
              }}
            >
              Skip what is there already ({known})
            </LinkButton>
          </>
        )}
        {!isThere && (
          <>
            {' · '}
            <LinkButton
              onClick={({ currentTarget: { form } }) => {
                all.current = { form, names: waiting.map(nameOf) }
                form?.requestSubmit()
              }}
            >
              Add all {waiting.length + 1}
            </LinkButton>
          </>
        )}
      </p>
      <ul aria-label="Pasted items" className="lines max-h-60 overflow-y-auto">
        {shown.map((good, place) => (
          <li key={place}>
            <LinkButton
              className="min-w-0 text-left wrap-anywhere"
              disabled={isBusy}
              onClick={({ currentTarget: { form } }) => {
                const instead = inFields.name ? [inFields] : []
                onTake([good, ...waiting.flatMap((other) => (other === good ? instead : [other]))])
                form?.querySelector('input')?.focus()
              }}
            >
              {good.name}
            </LinkButton>
            <span className="hint figure max-w-1/2 shrink-0 text-right">
              {[
                good.quantity && `× ${good.quantity}`,
                good.price || (!isWorthTold(good) && 'no value yet'),
                ownerOf?.(good),
              ]
                .filter(Boolean)
                .join(' · ')}
            </span>
          </li>
        ))}
      </ul>
    </div>
  )
}
