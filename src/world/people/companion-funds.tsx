/*
 * Builds the toggle command once from the journal and draws the whole section from it. The
 * command's own `before` value feeds the hint, the status line and the button's label, so the
 * words on screen and the command that is sent rest on the same reading of the journal.
 */
import type { Journal } from '#model/records/journal/journal.ts'
import { toggleCompanionFunds } from '#model/rules/visibility/toggle-commands.ts'
import { WorldActionButton } from '#shell/world-action-form.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'

/** Whether the party counts the money of those who travel along for the DM. */
export function CompanionFunds({ journal }: { journal: Journal }) {
  const command = toggleCompanionFunds(journal)
  // The state before the toggle is the present one: while it is true, the line reads "on" and the
  // button offers to make the funds private.
  const isShown = command.before
  return (
    <FoldSection
      look="line"
      title="Party companion funds"
      hint={isShown ? 'Party can see companion NPC funds.' : 'Party cannot see companion NPC funds.'}
    >
      <div className="grid gap-3">
        <p className="small hint">
          A companion is a visible NPC travelling with the party. When this is on, players with a character in the party
          can read each companion's coins and coin history, read-only. Hidden NPCs, NPCs elsewhere and exchange
          treasuries stay private, and an assigned controller always sees its NPC's funds.
        </p>
        <p>Party can see companion NPC funds: {isShown ? 'on' : 'off'}.</p>
        <WorldActionButton input={command}>
          {isShown ? 'Keep companion funds private' : 'Show companion funds to the party'}
        </WorldActionButton>
      </div>
    </FoldSection>
  )
}
