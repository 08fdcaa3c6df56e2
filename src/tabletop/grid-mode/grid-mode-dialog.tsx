/*
 * Puts two ways of lining up tokens before the user as a group of radio buttons, each with a small
 * drawing, and hands the answer to its parent. The choice, the busy state and the error come in
 * through props: a click or an arrow key calls `choose`, and the mark moves once `way` comes back
 * changed. `onConfirm` takes no argument, so the parent acts on the `way` it holds itself.
 */
import { Grid3x3, Move } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, useId } from 'react'
import { countOf } from '#model/base/text.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { Button } from '#ui/controls/button.tsx'
import { LinkButton } from '#ui/controls/text-button.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import './grid-mode.css'

/** The tokens go to the squares, or the squares to the tokens. */
export type WayToLineUp = 'snap' | 'align'

interface GridModeDialogProps {
  /** So many tokens stand between squares. */
  count: number
  way: WayToLineUp
  choose: (way: WayToLineUp) => void
  /**
   * Blocks both buttons that turn grid mode on while a change is under way; Cancel and the two
   * ways stay usable.
   */
  isBusy: boolean
  error: string
  onConfirm: () => void
  onJustTurnOn: () => void
  onClose: () => void
}

/** Asks what happens to the tokens that stand between squares. */
export function GridModeDialog(props: GridModeDialogProps) {
  const { count, way, choose, isBusy, error, onConfirm, onJustTurnOn, onClose } = props
  const tokens = countOf(count, 'token')
  const turnOver = (event: KeyboardEvent) => {
    if (!event.key.startsWith('Arrow')) return
    event.preventDefault()
    // With two options, an arrow key leads to the other one whatever its direction: from `snap` to
    // `align`, and from there back.
    const next = way === 'snap' ? 'align' : 'snap'
    choose(next)
    // Focus has to follow the choice by hand, as only the chosen option is a tab stop. The option
    // is found by its `data-way`, so that attribute must hold the way itself.
    const option = event.currentTarget.querySelector(`[data-way="${next}"]`)
    if (option instanceof HTMLElement) option.focus()
  }
  const option = { way, choose }
  return (
    <ThemedDialog open onOpenChange={(open) => !open && onClose()} title="Turn on grid mode">
      <p>
        {tokens} {count === 1 ? 'sits' : 'sit'} between squares. Choose how they line up with the grid. Either choice
        can be undone, and turning grid mode off again never moves a token.
      </p>
      {/* oxlint-disable-next-line jsx-a11y/interactive-supports-focus -- its options have the focus */}
      <div role="radiogroup" aria-label="How tokens line up" className="grid-ways" onKeyDown={turnOver}>
        <WayOption
          {...option}
          value="snap"
          icon={<Grid3x3 className="ico" aria-hidden />}
          title="Snap tokens to the nearest squares"
          isBest
        >
          Keeps your calibrated grid. Each token moves at most half a square, Large and Huge tokens included. One action
          for the whole map, with Undo.
        </WayOption>
        <WayOption
          {...option}
          value="align"
          icon={<Move className="ico" aria-hidden />}
          title="Align the grid under the tokens"
        >
          Tokens stay exactly where they are. The grid shifts so most of them sit inside squares. This may stop the grid
          matching lines printed on the map art.
        </WayOption>
      </div>
      <ErrorLine>{error}</ErrorLine>
      <DialogFoot>
        <LinkButton className="grid-just-on" disabled={isBusy} onClick={onJustTurnOn}>
          Just turn it on: leave tokens as they are
        </LinkButton>
        <Button variant="secondary" onClick={onClose}>
          Cancel
        </Button>
        <Button disabled={isBusy} onClick={onConfirm}>
          {way === 'snap' ? `Snap ${tokens}` : 'Align the grid'}
        </Button>
      </DialogFoot>
    </ThemedDialog>
  )
}

interface WayOptionProps extends Pick<GridModeDialogProps, 'way' | 'choose'> {
  value: WayToLineUp
  icon: ReactNode
  title: string
  isBest?: boolean
  children: ReactNode
}

function WayOption({ way, choose, value, icon, title, isBest, children }: WayOptionProps) {
  // One flag drives the checked state, the single tab stop and `data-autofocus`. Where it is
  // false, the last becomes undefined and React leaves the attribute out; a plain false would be
  // written as text, and a selector for its presence would still match.
  const isChosen = way === value
  // The `aria-label` replaces the button's content as its name, so the longer text is tied to it
  // by this id as a description.
  const textId = useId()
  return (
    <button
      type="button"
      role="radio"
      aria-checked={isChosen}
      aria-label={title}
      aria-describedby={textId}
      tabIndex={isChosen ? 0 : -1}
      data-way={value}
      data-autofocus={isChosen || undefined}
      className="grid-way"
      onClick={() => choose(value)}
    >
      <span className="grid-way-title">
        {icon} {title} {isBest && <Badge>Recommended</Badge>}
      </span>
      <GridModeSketch snap={value === 'snap'} />
      <span id={textId} className="small hint">
        {children}
      </span>
    </button>
  )
}

/**
 * The side of a square, in units of the sketch's `viewBox`.
 */
const square = 32

function Squares({ x, y = 0 }: { x: number; y?: number }) {
  // Five upright and four level lines bound four columns and three rows. For `x` = 1 the uprights
  // stand at 1, 33, 65, 97 and 129, each 96 long.
  const lines = [
    ...[0, 1, 2, 3, 4].map((column) => `M${x + column * square} ${y}v${3 * square}`),
    ...[0, 1, 2, 3].map((row) => `M${x} ${y + row * square}h${4 * square}`),
  ]
  return <path d={lines.join('')} />
}

/** What a choice does, as a picture. */
function GridModeSketch({ snap }: { snap: boolean }) {
  // The tokens start at (27, 25) and (87, 60). Snapped, they land on centres of the right grid,
  // which begins at 162: 162 + 16 = 178 and 162 + 2 · 32 + 16 = 242. Aligned, they keep their
  // places, only carried 162 to the right (27 + 162 = 189), and the grid is drawn 9 further right
  // and down instead. The x values serve as keys, so they have to differ.
  const settled = snap
    ? [
        [178, 16],
        [242, 48],
      ]
    : [
        [189, 25],
        [249, 60],
      ]
  return (
    <svg viewBox="0 0 300 108" className="grid-sketch" aria-hidden>
      <Squares x={1} />
      <circle cx={27} cy={25} r={12} />
      <circle cx={87} cy={60} r={12} />
      <path d="M136 48h16m-6-6l6 6l-6 6" />
      <Squares x={snap ? 162 : 171} y={snap ? 0 : 9} />
      {settled.map(([x, y]) => (
        <circle key={x} className="is-settled" cx={x} cy={y} r={12} />
      ))}
    </svg>
  )
}
