/*
 * Asks first, then puts the default conditions in place of the realm's own. Whether open shops are
 * repriced along with it follows the user's preference.
 */
import { ledgerActions } from '#ledger/ledger-actions.ts'
import { realmDefaults } from '#model/rules/prices/realm-conditions.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { Button } from '#ui/controls/button.tsx'

/** Gives the realm back its usual conditions. */
export function ResetPriceModifiers({ onReset }: { onReset?: () => void }) {
  const { repriceOnRealm: reprice } = usePreferences().prefs
  const reset = async () => {
    const question = {
      title: 'Reset price modifiers?',
      body: 'Season, shortage, war, plague, roads, scarcity, inflation, and the dollar comparison return to their defaults. Open shops change only if updating them is turned on.',
      tone: 'danger',
      copy: null,
      confirmLabel: 'Reset',
    } as const
    if (!(await askConfirm(question))) return
    // Comes after the consent, so a refusal leaves moved sliders alone, and before the save, so no
    // unsaved value outlasts the reset.
    onReset?.()
    await ledgerActions.setRealm({ ...realmDefaults }, { reprice })
  }
  return (
    <Button variant="secondary" className="justify-self-start" onClick={() => void reset()}>
      Reset price modifiers
    </Button>
  )
}
