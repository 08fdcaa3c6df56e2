import { randomId } from '#contract/cryptography.ts'
import { ledgerActions } from '#ledger/ledger-actions.ts'
import { countOf } from '#model/base/text.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { usesOf } from '#model/records/items/item-uses.ts'
import { attunedCount, attunementLimitOf } from '#model/rules/items/attunement.ts'
import { toldAttunement } from '#model/rules/items/told-holding.ts'
import { askConfirm } from '#platform/dialogs.ts'

/** One attempt keeps its command id until it succeeds: pressing again after a failure can't count twice. */
const attempts = new Map<string, string>()

async function attempt(key: unknown[], run: (commandId: string) => Promise<boolean>): Promise<void> {
  const text = JSON.stringify(key)
  const commandId = attempts.get(text) ?? randomId()
  attempts.set(text, commandId)
  if (await run(commandId)) attempts.delete(text)
}

/** Spends one charge, or one of what has none. Where that takes away more than one expects, it is asked about. */
export async function spendOneUse(holding: Holding): Promise<void> {
  const { id, name, quantity } = holding
  const uses = usesOf(holding)
  if (!uses) return
  const isLast = uses.current === 1 && uses.whenEmpty === 'remove' && (quantity === 1 || holding.uses)
  const body =
    quantity > 1
      ? `One ${name} is used up and removed; ${quantity - 1} left, the next with ${uses.max} of ${uses.max} uses.`
      : `${name} is used up and removed from the inventory.`
  // What counts no charges is often bought one by one: more of it may lie in the row below.
  const title = holding.uses ? `Use the last of ${name}?` : `Use up ${name}?`
  if (isLast && !(await askConfirm({ title, body, confirmLabel: 'Use' }))) return
  await attempt(['use', id, uses.current, quantity], (commandId) => ledgerActions.spendItemUse(holding, { commandId }))
}

interface Holder {
  purse: Purse | undefined
  /** Everything that is carried, to count what the holder is attuned to. */
  holdings: readonly Holding[]
  isDm: boolean
}

interface AttunementChoice {
  label: 'Attune' | 'End attunement'
  attuned: boolean
  disabledReason?: string | undefined
}

/** What the menu of an item offers about attunement, if anything. */
export function attunementChoice(holding: Holding, { purse, holdings, isDm }: Holder): AttunementChoice | undefined {
  if (holding.attuned) return { label: 'End attunement', attuned: false }
  if (holding.kind !== 'item' || !toldAttunement(holding)) return undefined
  const [count, limit] = [attunedCount(holdings, holding.purseId), attunementLimitOf(purse)]
  return { label: 'Attune', attuned: true, disabledReason: whyNot() }

  function whyNot(): string | undefined {
    if (purse?.kind !== 'character') return 'Give it to a character first'
    if (holding.pool) return 'In the treasure pool'
    if (holding.custody || holding.reservedFor) return 'Stored at a property'
    return !isDm && count >= limit ? `Attuned ${count}/${limit}: end one first or ask the DM` : undefined
  }
}

/** Only the DM gets past the limit, and only on purpose. */
export async function changeAttunement(holding: Holding, attuned: boolean, holder: Holder): Promise<void> {
  const { purse, holdings, isDm } = holder
  const [count, limit] = [attunedCount(holdings, holding.purseId), attunementLimitOf(purse)]
  const override = attuned && count >= limit
  if (override && !isDm) return
  const body = `${purse?.name} is attuned to ${count} of ${countOf(limit, 'item')}. Attuning to ${holding.name} makes it ${count + 1}/${limit}; Activity records the override.`
  const label = 'Attune past the limit'
  if (override && !(await askConfirm({ title: `${label}?`, body, confirmLabel: label }))) return
  await attempt([holding.id, holding.purseId, holding.attuned === true, attuned, override], (commandId) =>
    ledgerActions.attuneItem(holding, attuned, { commandId, override }),
  )
}
