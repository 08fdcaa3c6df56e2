import { ChevronDown } from 'lucide-react'
import { memo } from 'react'
import { countOf } from '#model/base/text.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { isValueTold } from '#model/rules/items/told-holding.ts'
import { holdingAnchorId } from '#shell/links/anchors.ts'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { ActionMenu } from '#ui/menus/action-menu.tsx'
import { HoldingMenu, type HoldingMenuTools } from './holding-menu.tsx'
import type { InventoryStack } from './inventory-groups.ts'
import { isLong, NotesBegin, type NotesProps } from './notes-begin.tsx'
import { PropertyLink } from './property-link.tsx'
import { type GoodsView, RecordRow } from './record-row.tsx'

/** What holds for the whole list. It stays the same object while goods change: only their own rows are drawn again. */
export interface InventoryTools extends HoldingMenuTools, GoodsView {
  onTick: (ids: readonly string[], isTicked: boolean) => void
  /** Shows what is in a stack, by the ids of its entries, or long notes to their end; or folds them again. */
  onUnfold: (keys: readonly string[], isOpen: boolean) => void
}

export const notesKey = ({ id }: Holding) => `notes ${id}`

interface HoldingRowProps {
  holding: Holding
  holder: string
  category: string
  /** It follows the stack that it was unfolded from. */
  isInStack: boolean
  /** Whether long notes are shown to their end. */
  isUnfolded: boolean
  /** Undefined unless goods are being selected. */
  isTicked: boolean | undefined
  tools: InventoryTools
}

export const HoldingRow = memo(function HoldingRow(props: HoldingRowProps) {
  const { holding, holder, category, isInStack, isUnfolded, isTicked, tools } = props
  const { id, name, quantity, unitCopper, notes } = holding
  const { isDm, onTick, onUnfold } = tools
  return (
    <RecordRow
      id={holdingAnchorId(id)}
      isInStack={isInStack}
      holding={holding}
      title={name}
      holder={holder}
      facts={category}
      notes={
        <Notes holding={holding} isUnfolded={isUnfolded} onUnfold={() => onUnfold([notesKey(holding)], !isUnfolded)} />
      }
      quantity={quantity}
      copper={isValueTold(holding, isDm) ? quantity * unitCopper : undefined}
      view={tools}
      select={
        isTicked !== undefined && {
          label: `Select ${name} (${holder})`,
          isTicked,
          onTick: (isOn) => onTick([id], isOn),
        }
      }
    >
      <ActionMenu label={`Actions for ${name}`}>
        <HoldingMenu holding={holding} {...tools} />
      </ActionMenu>
      {isUnfolded && isLong(notes) && <p className="row-notes">{notes.trim()}</p>}
    </RecordRow>
  )
})

interface HoldingStackProps {
  stack: InventoryStack
  holder: string
  isUnfolded: boolean
  /** How many of its entries are selected; undefined unless goods are being selected. */
  ticked: number | undefined
  tools: InventoryTools
}

/** Several entries that nothing tells apart, in one line. */
export function HoldingStack({ stack, holder, isUnfolded, ticked, tools }: HoldingStackProps) {
  const { holdings, category, quantity, copper } = stack
  const [first] = holdings
  if (!first) return null
  const { name } = first
  const count = holdings.length
  const entries = countOf(count, 'entry', 'entries')
  const ids = holdings.map(({ id }) => id)
  const { isDm, onTick, onUnfold } = tools
  return (
    <RecordRow
      holding={first}
      title={
        <>
          {name}
          <span className="read-aloud"> ×{quantity}</span>
        </>
      }
      holder={holder}
      facts={`${category} · ${entries}`}
      quantity={quantity}
      copper={holdings.every((holding) => isValueTold(holding, isDm)) ? copper : undefined}
      view={tools}
      select={
        ticked !== undefined && {
          label: `Select all ${entries} of ${name}`,
          isTicked: ticked === count,
          isPartly: ticked > 0 && ticked < count,
          onTick: (isOn) => onTick(ids, isOn),
        }
      }
    >
      <IconButton
        label={`${isUnfolded ? 'Hide' : 'Show'} the ${entries} of ${name}`}
        aria-expanded={isUnfolded}
        onClick={() => onUnfold(ids, !isUnfolded)}
      >
        <ChevronDown className="disclosure-chevron" aria-hidden />
      </IconButton>
    </RecordRow>
  )
}

/** It ends a line, and begins none. */
const point = '\u00a0· '

function Notes({ holding, isUnfolded, onUnfold }: NotesProps) {
  const { notes, custody } = holding
  return (
    <>
      {notes.trim() && point}
      <NotesBegin holding={holding} isUnfolded={isUnfolded} onUnfold={onUnfold} />
      {custody && (
        <>
          {point}
          <PropertyLink {...custody} />
        </>
      )}
    </>
  )
}
