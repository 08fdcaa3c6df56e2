import { Check, Ellipsis } from 'lucide-react'
import { DropdownMenu } from 'radix-ui'
import { type ReactNode, useContext, useRef, useState } from 'react'
import { clsx } from 'clsx'
import { isSecondKey } from '#platform/one-press.ts'
import type { ChoiceOption } from '../controls/option.ts'
import { PortalContainerContext } from '../dialogs/portal-container.ts'

export interface MenuAction {
  label: string
  onSelect: () => void
  tone?: 'danger'
  /** Why it can't be done now; shown with it. */
  disabledReason?: string | undefined
  /** For what is on or off: whether it is on. */
  isOn?: boolean
}

interface ActionMenuProps {
  label: string
  children: ReactNode
  /** What opens the menu, in place of a button with three dots. */
  trigger?: ReactNode
  align?: 'start' | 'end'
}

/** A menu that hangs from its button. It isn't modal: the page behind it can still be used. */
export function ActionMenu({ label, children, trigger, align = 'end' }: ActionMenuProps) {
  const container = useContext(PortalContainerContext)
  const [isOpen, setOpen] = useState(false)
  const button = useRef<HTMLButtonElement>(null)
  return (
    <DropdownMenu.Root modal={false} open={isOpen} onOpenChange={setOpen}>
      <DropdownMenu.Trigger
        asChild
        ref={button}
        // A thumb that comes down may only begin to scroll, and screen readers press without any pointer: only the whole
        // press opens the menu, or closes it.
        onPointerDown={(event) => event.preventDefault()}
        onClick={() => setOpen(!isOpen)}
      >
        {trigger ?? (
          <button type="button" className="btn btn--bare btn--square" aria-label={label}>
            <Ellipsis size={20} aria-hidden />
          </button>
        )}
      </DropdownMenu.Trigger>
      <DropdownMenu.Portal container={container}>
        {/* It opens outside of the screen's landmarks: whoever goes through those would miss it. */}
        <section aria-label={label} className="contents">
          <DropdownMenu.Content
            className="popup menu"
            align={align}
            sideOffset={6}
            collisionPadding={8}
            aria-label={label}
            // Nobody has read it yet, where the key that opened it comes twice.
            onKeyDownCapture={(event) => {
              if (!isSecondKey()) return
              event.preventDefault()
              event.stopPropagation()
            }}
            onInteractOutside={(event) => {
              if (event.target instanceof Node && button.current?.contains(event.target)) event.preventDefault()
            }}
            // Nobody leaves a menu by Tab. Whatever else takes the focus, such as the end of the last press, closes nothing
            // that was opened since, unless it is a question.
            onFocusOutside={(event) => {
              const { target } = event.detail.originalEvent
              if (target instanceof Element && !target.closest('[role=dialog], [role=alertdialog]'))
                event.preventDefault()
            }}
          >
            {children}
          </DropdownMenu.Content>
        </section>
      </DropdownMenu.Portal>
    </DropdownMenu.Root>
  )
}

export function MenuItem({ label, onSelect, tone, disabledReason, isOn }: MenuAction) {
  const item = {
    className: clsx('menu-item', tone === 'danger' && 'menu-item--danger'),
    disabled: disabledReason !== undefined,
    onSelect,
  }
  const text = (
    <>
      {label}
      {isOn && <Check className="ico menu-tick" aria-hidden />}
      {disabledReason && <small>{disabledReason}</small>}
    </>
  )
  if (isOn === undefined) return <DropdownMenu.Item {...item}>{text}</DropdownMenu.Item>
  return (
    <DropdownMenu.CheckboxItem {...item} checked={isOn}>
      {text}
    </DropdownMenu.CheckboxItem>
  )
}

interface MenuChoicesProps<Value extends string> {
  value: Value | undefined
  onChange: (value: Value) => void
  options: readonly ChoiceOption<Value>[]
}

/** One of several that holds; the menu says which. */
export function MenuChoices<Value extends string>({ value, onChange, options }: MenuChoicesProps<Value>) {
  return (
    <DropdownMenu.RadioGroup value={value ?? ''}>
      {options.map((option) => (
        <DropdownMenu.RadioItem
          key={option.value}
          value={option.value}
          className="menu-item"
          data-current={option.value === value || undefined}
          onSelect={() => onChange(option.value)}
        >
          {option.label}
        </DropdownMenu.RadioItem>
      ))}
    </DropdownMenu.RadioGroup>
  )
}
