/*
 * Compares the party's hit points at the end of a fight with their sheets and offers to write the
 * difference down. Fighters pass through two filters, sleep since the fight and wounds not yet
 * told, and are then parted by whether their sheet has changed meanwhile. Both groups are written
 * by the same function, but only on the DM's press.
 */
import { whoLeft } from '#ledger/encounters/encounter-request.ts'
import { sendCommand } from '#ledger/run.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Encounter } from '#model/records/encounters/encounter.ts'
import { hasSleptSince } from '#model/rules/characters/rest.ts'
import { untoldWounds } from '#model/rules/encounters/party-combatants.ts'
import { onePress } from '#platform/one-press.ts'
import { useAction } from '#shell/use-action.ts'
import { Button } from '#ui/controls/button.tsx'
import { LinkButton } from '#ui/controls/text-button.tsx'

interface FightWoundsProps {
  table: CampaignTable
  id: string
  encounter: Encounter
}

/** Whoever has temporary hit points left may have lost fewer than the fight counted. */
const woundText = ({ name, told: { sheet, before } }: ReturnType<typeof untoldWounds>[number]) =>
  `${name} ${sheet.hp} HP (sheet: ${before.hp}${before.tempHp > 0 ? ` +${before.tempHp} temp` : ''})`

/** The last look at the party's wounds: once the fight is over, its players read their sheets, and so does the next one. */
export function FightWounds({ table, id, encounter: { combatants, endedAt = Infinity } }: FightWoundsProps) {
  const { isBusy, report } = useAction()
  // Adds those who left the fight early. Anyone also among the combatants is skipped, so nobody is
  // listed twice and the combatant's numbers count.
  const fought = [...combatants, ...whoLeft(id).filter((one) => !findById(combatants, one.id))]
  // Whoever has slept since the fight is left out, as its wounds no longer describe them. A fight
  // without an end is compared against Infinity.
  const untold = untoldWounds(
    table,
    fought.filter((one) => !hasSleptSince(table, one.id, endedAt)),
  )
  // Unchanged sheets can be written together with one button. Changed ones get a sentence and a
  // button each, because healing or another form may explain the difference.
  const [wounded, changed] = [untold.filter((one) => !one.isChanged), untold.filter((one) => one.isChanged)]
  if (untold.length === 0) return null
  const write = (told: typeof untold) =>
    void onePress(() =>
      report(async () => {
        // Sends one command at a time, in order. If one throws, those before it stay written and
        // the rest are not sent.
        for (const { told: command } of told) await sendCommand(command)
      }),
    )
  return (
    <section className="award-part" aria-labelledby="award-wounds">
      <h3 id="award-wounds" className="subheading">
        Wounds
      </h3>
      {wounded.length > 0 && (
        <>
          <p className="small">
            Unless something has happened since, the sheets should say: {wounded.map(woundText).join(', ')}.
          </p>
          <Button variant="secondary" className="justify-self-start" disabled={isBusy} onClick={() => write(wounded)}>
            Write them on the sheets
          </Button>
        </>
      )}
      {changed.map((one) => (
        <p key={one.id} className="small">
          {one.name} had {one.hp} of {one.maxHp} HP in the fight, and the sheet says {one.told.before.hp} of{' '}
          {one.told.before.maxHp}. Leave it so if {one.isOtherForm ? 'that was another form' : 'they were healed'}, or{' '}
          <LinkButton disabled={isBusy} onClick={() => write([one])}>
            write {one.told.sheet.hp} there
          </LinkButton>
          .
        </p>
      ))}
    </section>
  )
}
