import { ChevronDown } from 'lucide-react'
import { memo, type ReactNode } from 'react'
import { clsx } from 'clsx'
import { cutText } from '#model/base/text.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { usesLabel } from '#model/rules/items/item-details.ts'
import { unidentifiedBadge, unknownValueLabel, valueShown } from '#model/rules/items/shown-holding.ts'
import { useShellSlots } from '#shell/frame/shell-slots.ts'
import { holdingAnchorId, propertyAnchorId } from '#shell/links/anchors.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { Badge } from '#ui/controls/badge.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { ActionMenu } from '#ui/menus/action-menu.tsx'
import { Worth } from '#ui/money/worth.tsx'
import { LedgerArt } from '../ledger-art.tsx'
import { HoldingMenu, type HoldingMenuTools } from './holding-menu.tsx'
import { type InventoryStack, inventoryStackKey } from './inventory-groups.ts'

/** What holds for the whole list. It stays the same object while goods change: only their own rows are drawn again. */
export interface InventoryTools extends HoldingMenuTools {
  isDm: boolean
  /** What an amount would be today, where that is told. */
  estimate: (copper: number) => string | undefined
  onTick: (holdings: readonly Holding[], isTicked: boolean) => void
  /** Shows more of a stack or of long notes, or less again. */
  onUnfold: (key: string) => void
}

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
  const { id, name, quantity, unitCopper } = holding
  const { isDm, onTick, onUnfold } = tools
  return (
    <RecordRow
      id={holdingAnchorId(id)}
      isInStack={isInStack}
      holding={holding}
      title={name}
      facts={`${holder} · ${category}`}
      notes={<Notes holding={holding} isUnfolded={isUnfolded} onUnfold={() => onUnfold(id)} />}
      quantity={quantity}
      copper={valueShown(holding, isDm) ? quantity * unitCopper : undefined}
      tools={tools}
      select={
        isTicked !== undefined && {
          label: `Select ${name} (${holder})`,
          isTicked,
          onTick: (isOn) => onTick([holding], isOn),
        }
      }
    >
      <ActionMenu label={`Actions for ${name}`}>
        <HoldingMenu holding={holding} {...tools} />
      </ActionMenu>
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
  const { isDm, onTick, onUnfold } = tools
  return (
    <RecordRow
      holding={first}
      title={`${name} ×${quantity}`}
      facts={`${holder} · ${category} · ${count} entries`}
      quantity={quantity}
      copper={holdings.every((holding) => valueShown(holding, isDm)) ? copper : undefined}
      tools={tools}
      select={
        ticked !== undefined && {
          label: `Select all ${count} entries of ${name}`,
          isTicked: ticked === count,
          isPartly: ticked > 0 && ticked < count,
          onTick: (isOn) => onTick(holdings, isOn),
        }
      }
    >
      <IconButton
        label={`${isUnfolded ? 'Hide' : 'Show'} the ${count} entries of ${name}`}
        aria-expanded={isUnfolded}
        onClick={() => onUnfold(inventoryStackKey(first, category))}
      >
        <ChevronDown className="disclosure-chevron" aria-hidden />
      </IconButton>
    </RecordRow>
  )
}

interface RecordRowProps {
  id?: string
  isInStack?: boolean
  /** Gives the picture and the marks. */
  holding: Holding
  title: string
  facts: string
  notes?: ReactNode
  quantity: number
  /** What it is worth; undefined where that is unknown. */
  copper: number | undefined
  tools: InventoryTools
  select: TickBoxProps | false
  /** The button at its end. */
  children: ReactNode
}

function RecordRow(props: RecordRowProps) {
  const { id, isInStack = false, holding, title, facts, notes, quantity, copper, tools, select, children } = props
  const { isDm, estimate } = tools
  const today = copper === undefined ? undefined : estimate(copper)
  return (
    <div id={id} className={clsx('row', select && 'row--tick', isInStack && 'row--in-stack')}>
      {select && <TickBox {...select} />}
      <LedgerArt holding={holding} />
      <div className="min-w-0">
        <p className="name">
          {title}
          <HoldingChips holding={holding} isDm={isDm} />
        </p>
        <p className="meta">
          {facts}
          {today && (
            <>
              {' · '}
              <span className="whitespace-nowrap">{today}</span>
            </>
          )}
          {notes}
        </p>
      </div>
      <span className="times">×{quantity}</span>
      {copper === undefined ? (
        <span className="cash cash--ruled is-unknown">
          <small>{unknownValueLabel}</small>
        </span>
      ) : (
        <Worth copper={copper} ruled />
      )}
      {children}
    </div>
  )
}

interface TickBoxProps {
  label: string
  isTicked: boolean
  /** Some of what it stands for is selected. */
  isPartly?: boolean
  onTick: (isTicked: boolean) => void
}

/** The whole row ticks it. */
function TickBox({ label, isTicked, isPartly = false, onTick }: TickBoxProps) {
  return (
    <label className="row-tick">
      <input
        type="checkbox"
        className="checkbox-box"
        aria-label={label}
        checked={isTicked}
        ref={(box) => {
          if (box) box.indeterminate = isPartly
        }}
        onChange={({ currentTarget }) => onTick(currentTarget.checked)}
      />
    </label>
  )
}

function HoldingChips({ holding, isDm }: { holding: Holding; isDm: boolean }) {
  const { equipped, attuned, requiresAttunement, uses, pool, custody, reservedFor } = holding
  const cover = unidentifiedBadge(holding, isDm)
  return (
    <>
      {equipped && <Badge tone="strong">Equipped</Badge>}
      {attuned ? (
        <Badge tone="strong">Attuned</Badge>
      ) : (
        requiresAttunement && <Badge title={requiresAttunement}>Requires attunement</Badge>
      )}
      {uses && <Badge>{usesLabel(uses)}</Badge>}
      {pool && <Badge>In the pool</Badge>}
      {custody && <Badge>{custody.kind === 'transit' ? 'In transit' : 'Stored'}</Badge>}
      {reservedFor && <Badge>Reserved</Badge>}
      {cover && <Badge>{cover}</Badge>}
    </>
  )
}

/** Longer notes begin with this much of them. */
const shownNotes = 90

interface NotesProps {
  holding: Holding
  isUnfolded: boolean
  onUnfold: () => void
}

function Notes({ holding: { name, notes, custody }, isUnfolded, onUnfold }: NotesProps) {
  const { hasScreen } = useShellSlots()
  const text = notes.trim()
  const isLong = text.length > shownNotes * 1.3
  const property = custody && `/features/properties#${propertyAnchorId(custody.propertyId)}`
  return (
    <>
      {text && ` · ${isLong && !isUnfolded ? `${cutText(text, shownNotes).trimEnd()}… ` : text} `}
      {isLong && (
        <button type="button" className="link" aria-expanded={isUnfolded} onClick={onUnfold}>
          {isUnfolded ? 'less' : 'more'}
          <span className="read-aloud"> about {name}</span>
        </button>
      )}
      {property && hasScreen(property) && (
        <>
          {' · '}
          <AppLink href={property} className="link">
            View property
          </AppLink>
        </>
      )}
    </>
  )
}
