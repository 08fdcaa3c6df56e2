import type { ComponentType } from 'react'
import type { Purse } from '#model/records/characters/purse.ts'
import { CoinSplitForm } from '../split/coin-split-form.tsx'
import { AddLootForm } from './add-loot-form.tsx'
import { GiveHoldingForm } from './give-holding-form.tsx'
import { PartyPaymentForm } from './party-payment-form.tsx'
import { SellAndSplitForm } from './sell-and-split-form.tsx'
import { XpAwardForm } from './xp-award-form.tsx'

export type PartyActionId = 'add' | 'give' | 'split' | 'sell-split' | 'pay' | 'xp'

/** What an action begins with, when it is started from a purse or an item. */
export interface PartyActionStart {
  purseId?: string
  holdingId?: string
  /** An amount to begin with. */
  copper?: number
}

export interface PartyActionProps extends PartyActionStart {
  /** The purses that the user acts for. */
  purses: readonly Purse[]
  onDone: () => void
}

export interface LinkedActionProps extends PartyActionProps {
  /** Money and goods can't be edited directly: that is the DM's. */
  isLocked: boolean
  /** Goes on with another action in the same dialog. */
  onStart: (id: PartyActionId, from?: PartyActionStart) => void
}

interface PartyAction {
  title: string
  Form: ComponentType<LinkedActionProps>
  /** It edits money directly. */
  direct?: true
}

/** What can be done with the party's money and goods, each in a dialog of its own. */
export const partyActions: Readonly<Record<PartyActionId, PartyAction>> = {
  add: { title: 'Add loot', Form: AddLootForm, direct: true },
  give: { title: 'Give to a player', Form: GiveHoldingForm },
  split: { title: 'Split coins', Form: CoinSplitForm },
  'sell-split': { title: 'Sell & split', Form: SellAndSplitForm },
  xp: { title: 'Award XP or milestones', Form: XpAwardForm, direct: true },
  pay: { title: 'Record a payment', Form: PartyPaymentForm, direct: true },
}

export function isPartyAction(id: string | undefined): id is PartyActionId {
  return id !== undefined && Object.hasOwn(partyActions, id)
}
