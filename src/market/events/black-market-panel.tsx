/*
 * Shows the state of the black market by role: the DM gets a switch and the markup setting,
 * players a single sentence while it is active, and nothing otherwise.
 */
import { useSeat } from '#ledger/use-ledger.ts'
import { useLedger } from '#ledger/whole-ledger.ts'
import { toggleBlackMarket } from '#model/rules/visibility/toggle-commands.ts'
import { WorldActionButton } from '#shell/world-action-form.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { MarkupDisplaySetting } from './markup-display-setting.tsx'

/** The DM shows or hides the black market; players only learn that there is one. */
export function BlackMarketPanel() {
  const isDm = useSeat().role === 'dm'
  // The toggle is built from the current journal, and the same command goes to the button below.
  const command = toggleBlackMarket(useLedger().journal)
  // The state is read from the command itself, so the texts and the button label agree with what a
  // press would change.
  const isActive = command.before
  // Players aren't told that a hidden black market exists.
  if (!isDm && !isActive) return null
  if (!isDm) return <p className="small hint">Black-market vendors are available where the DM has placed them.</p>
  return (
    <FoldSection
      title="Black market"
      hint={`${isActive ? 'Available' : 'Hidden'} · Reveal or hide configured vendors live.`}
    >
      <div className="grid gap-3">
        <p className="small hint">
          Hidden vendors use ordinary shop stock, locations, availability and purchasing. Configure rare or illegal
          goods in each vendor's stock editor.
        </p>
        <p>Black market is {isActive ? 'available' : 'hidden'}.</p>
        <WorldActionButton input={command}>{isActive ? 'Hide black market' : 'Reveal black market'}</WorldActionButton>
        <h3 className="caps mt-2">Markup players see</h3>
        <MarkupDisplaySetting />
      </div>
    </FoldSection>
  )
}
