import { createContext, use } from 'react'
import type { OpenSheet } from '#ledger/sheets/sheet-requests.ts'
import type { RollRequest } from '#model/records/characters/character-roll.ts'
import { QuickRoll } from '../rolls/quick-roll.tsx'

interface Rolling {
  open: OpenSheet
  /** What waits to be saved would be missing in a roll. */
  isDisabled: boolean
  onRoll: (text: string) => void
}

/** The sheet that is rolled from. */
export const RollingContext = createContext<Rolling | null>(null)

interface SheetRollProps {
  label: string
  kind: RollRequest['kind']
  /** Which ability, skill or row is meant. */
  of?: string | number
  isLine?: boolean
}

/** A quick roll of the sheet around it. */
export function SheetRoll({ of, ...rest }: SheetRollProps) {
  const rolling = use(RollingContext)
  return rolling && <QuickRoll {...rolling} {...rest} {...(of !== undefined && { rollKey: String(of) })} />
}
