import { Popover } from 'radix-ui'
import { type KeyboardEvent, type ReactNode, useContext, useId, useRef, useState } from 'react'
import { bestFirst, matcher } from '#model/base/search.ts'
import { PortalContainerContext } from '../dialogs/portal-container.ts'
import { FormField } from './form-field.tsx'
import { notAvailable } from './select.tsx'
import { TextInput } from './text-input.tsx'

export interface SearchOption<Value extends string = string> {
  value: Value
  label: string
  /** Told beside the label, and found by typing too. */
  detail?: string
}

/** A record is chosen by its name. */
export type SearchOptions<Value extends string = string> = readonly (
  | SearchOption<Value>
  | { readonly id: Value; readonly name: string }
)[]

interface SearchSelectProps<Value extends string> {
  label: string
  value: Value | ''
  /** Thousands are made only when somebody opens the list, which until then needs no more than `chosenLabel`. */
  options: SearchOptions<Value> | (() => SearchOptions<Value>)
  chosenLabel?: string | undefined
  onChange: (value: Value) => void
  /** Hears of a choice that changes nothing, where that still closes something. */
  onKeep?: () => void
  /** Makes what isn't there yet, by the name that was typed. The label says what that is, as in "New place". */
  create?: { label: string; run: (name: string) => void } | undefined
  placeholder?: string
  disabled?: boolean
  /** The form can't be sent before something is chosen. */
  required?: boolean
}

/** With its label above it. */
export function SearchSelectField<Value extends string>({
  hint,
  ...rest
}: SearchSelectProps<Value> & { hint?: ReactNode }) {
  return (
    <FormField label={rest.label} hint={hint}>
      <SearchSelect {...rest} />
    </FormField>
  )
}

/** More than anybody scrolls through; typing a letter finds the rest. */
const mostShown = 100

/** One of many choices, found by typing. */
export function SearchSelect<Value extends string>(props: SearchSelectProps<Value>) {
  const { label, value, options, onChange, onKeep, placeholder = 'Choose…', disabled, required } = props
  const { chosenLabel, create } = props
  const all = () => (typeof options === 'function' ? options() : options).map(asOption)
  const [query, setQuery] = useState<string | null>(null)
  const [active, setActive] = useState(0)
  const input = useRef<HTMLInputElement>(null)
  const list = useRef<HTMLDivElement>(null)
  const container = useContext(PortalContainerContext)
  const listId = useId()
  const chosen = typeof options === 'function' ? chosenLabel : all().find((option) => option.value === value)?.label
  // It was deleted, or its list is still on its way: the box must not look as if nothing were chosen.
  const prompt = value !== '' && chosen === undefined ? notAvailable : placeholder
  const isOpen = query !== null
  const matches = isOpen ? matching(all(), query, value) : []
  const shown = matches.slice(0, mostShown)
  const rows = shown.length + (create ? 1 : 0)

  const open = () => {
    const place = all().findIndex((option) => option.value === value)
    setQuery('')
    setActive(place > 0 && place < mostShown ? place : 0)
  }
  const showActive = () => {
    const option = list.current?.children[active]
    const box = list.current?.parentElement
    if (box && option instanceof HTMLElement) box.scrollTop = option.offsetTop - box.clientHeight / 2
  }
  const choose = (option: SearchOption<Value> | undefined) => {
    if (!option) return
    setQuery(null)
    if (option.value === value) return onKeep?.()
    onChange(option.value)
    // A form around it hears of the choice as of a letter typed.
    input.current?.dispatchEvent(new Event('input', { bubbles: true }))
  }
  const createNew = () => {
    setQuery(null)
    create?.run(query?.trim() ?? '')
  }
  const moveTo = (index: number) => {
    const next = Math.max(0, Math.min(rows - 1, index))
    setActive(next)
    list.current?.children[next]?.scrollIntoView({ block: 'nearest' })
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === 'Tab') return setQuery(null)
    const steps: Partial<Record<string, number>> = { ArrowDown: 1, ArrowUp: -1, PageDown: 8, PageUp: -8 }
    const step = steps[event.key]
    if (!isOpen && (step || event.key === 'Enter')) open()
    else if (step) moveTo(active + step)
    else if (event.key === 'Enter' && create && active === shown.length) createNew()
    else if (event.key === 'Enter') choose(shown[active])
    else if (event.key === 'Escape' && isOpen) setQuery(null)
    else return
    event.preventDefault()
    event.stopPropagation()
  }

  return (
    <Popover.Root open={isOpen} onOpenChange={(next) => !next && setQuery(null)}>
      <Popover.Anchor asChild>
        {/* Whoever swipes from one thing to the next gets from the field to its choices, which stand at the page's end. */}
        <span className="select" data-chosen={isOpen ? undefined : chosen} aria-owns={isOpen ? listId : undefined}>
          <TextInput
            ref={input}
            role="combobox"
            aria-label={label}
            aria-expanded={isOpen}
            aria-controls={listId}
            aria-autocomplete="list"
            aria-activedescendant={isOpen && active < rows ? `${listId}-${active}` : undefined}
            autoComplete="off"
            disabled={disabled}
            required={required}
            placeholder={chosen ?? prompt}
            value={query ?? chosen ?? ''}
            // What is typed replaces what was chosen, also where nobody's Tab led here.
            onFocus={({ currentTarget }) => currentTarget.select()}
            onClick={() => !isOpen && open()}
            onChange={(text) => {
              setQuery(text)
              setActive(0)
            }}
            onKeyDown={onKeyDown}
          />
        </span>
      </Popover.Anchor>
      <Popover.Portal container={container}>
        <Popover.Content
          aria-label={label}
          className="popup search-select-list"
          align="start"
          sideOffset={4}
          collisionPadding={8}
          onOpenAutoFocus={(event) => {
            event.preventDefault()
            showActive()
          }}
          onCloseAutoFocus={(event) => event.preventDefault()}
          onInteractOutside={(event) => event.target === input.current && event.preventDefault()}
        >
          <div role="listbox" id={listId} aria-label={label} ref={list}>
            {shown.map((option, index) => (
              <button
                key={option.value}
                type="button"
                role="option"
                id={`${listId}-${index}`}
                tabIndex={-1}
                className="search-select-option"
                aria-selected={option.value === value}
                data-active={index === active || undefined}
                onPointerMove={() => setActive(index)}
                // The focus stays with the text, or a phone would fold its keyboard and scroll.
                onPointerDown={(event) => event.preventDefault()}
                onClick={() => choose(option)}
              >
                {option.label}
                {option.detail && <small>{option.detail}</small>}
              </button>
            ))}
            {create && (
              <button
                type="button"
                role="option"
                id={`${listId}-${shown.length}`}
                tabIndex={-1}
                className="search-select-option"
                aria-selected={false}
                data-active={active === shown.length || undefined}
                onPointerMove={() => setActive(shown.length)}
                onPointerDown={(event) => event.preventDefault()}
                onClick={createNew}
              >
                {query?.trim() ? `${create.label}: “${query.trim()}”` : `${create.label}…`}
              </button>
            )}
          </div>
          {isOpen && rows === 0 && (
            <p role="status" className="search-select-note">
              Nothing matches.
            </p>
          )}
          {matches.length > mostShown && (
            <p className="search-select-note">{matches.length - mostShown} more. Type to find them.</p>
          )}
        </Popover.Content>
      </Popover.Portal>
    </Popover.Root>
  )
}

const asOption = <Value extends string>(option: SearchOptions<Value>[number]): SearchOption<Value> =>
  'id' in option ? { value: option.id, label: option.name } : option

function matching<Value extends string>(options: readonly SearchOption<Value>[], query: string, value: Value | '') {
  // What is chosen must show, or Enter would choose something else.
  if (query.trim() === '' && options.slice(mostShown).some((option) => option.value === value))
    return options.toSorted((a, b) => Number(b.value === value) - Number(a.value === value))
  const match = matcher(query)
  return bestFirst(options, ({ label, detail = '' }) => match(label, detail))
}
