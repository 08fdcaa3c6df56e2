import { sendCommand } from '#ledger/run.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Combatant } from '#model/records/encounters/combatant.ts'
import { untoldWounds } from '#model/rules/encounters/party-combatants.ts'
import { onePress } from '#platform/one-press.ts'
import { useAction } from '#shell/use-action.ts'
import { Button } from '#ui/controls/button.tsx'

interface FightWoundsProps {
  purses: readonly Purse[]
  combatants: readonly Combatant[]
}

/** The last look at the party's wounds: once the fight is over, its players read their sheets, and so does the next one. */
export function FightWounds({ purses, combatants }: FightWoundsProps) {
  const { isBusy, report } = useAction()
  const wounded = untoldWounds(purses, combatants)
  if (wounded.length === 0) return null
  const write = async () => {
    for (const { told } of wounded) await sendCommand(told)
  }
  return (
    <section className="award-part" aria-labelledby="award-wounds">
      <h3 id="award-wounds" className="subheading">
        Wounds
      </h3>
      <p className="small">
        Unless something has happened since, the sheets should say:{' '}
        {wounded.map(({ name, told }) => `${name} ${told.sheet.hp} HP (sheet: ${told.before.hp})`).join(', ')}.
      </p>
      <Button
        variant="secondary"
        className="justify-self-start"
        disabled={isBusy}
        onClick={() => void onePress(() => report(write))}
      >
        Write them on the sheets
      </Button>
    </section>
  )
}
