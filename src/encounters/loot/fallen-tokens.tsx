/*
 * Offers to take the tokens of the fallen off the maps after a fight. The list is worked out from
 * the ledger's maps at each render, and it feeds both the sentence and the removal, so what is
 * cleared is what was named. The removal's own commands are kept for the undo.
 */
import type { EncounterDetail } from '#contract/encounters/encounter-requests.ts'
import { runCommands, tellOutcome } from '#ledger/run.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { countOf, joinNames } from '#model/base/text.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { fallenTokens } from '#model/rules/maps/map-combat.ts'
import { removeTokens, takeBackTokens } from '#model/rules/maps/token-placements.ts'
import { onePress } from '#platform/one-press.ts'
import { useAction } from '#shell/use-action.ts'
import { Button } from '#ui/controls/button.tsx'
import { useIsCampaignOpen } from '../use-is-campaign-open.ts'

/** Who fell stays on the map until the DM takes them away. */
export function FallenTokens({ saved }: { saved: Pick<EncounterDetail, 'id' | 'code' | 'body'> }) {
  const { isBusy, report } = useAction()
  const isOpenHere = useIsCampaignOpen(saved.code)
  const maps = useLedgerValue((table) => readWorld(table.journal.world).maps) ?? []
  // Maps without a grid or without fallen tokens drop out, since flatMap removes empty arrays.
  // Those that remain carry just their fallen tokens, never the whole map's.
  const left = maps.flatMap(({ id: mapId, name, grid, tokens }) => {
    const fallen = fallenTokens(tokens, saved)
    return grid && fallen.length > 0 ? { name, mapId, grid, tokens: fallen } : []
  })
  const labels = left.flatMap(({ tokens }) => tokens.map(({ label }) => label))
  // The maps come from the ledger and not from the saved encounter, so they are used only while
  // its campaign is open.
  if (!isOpenHere || labels.length === 0) return null
  const clear = () =>
    report(async () => {
      // Held in a variable because undo must take back exactly these commands; by then the tokens
      // are gone from the maps.
      const commands = removeTokens(left)
      const undo = () => void report(() => runCommands(takeBackTokens(commands)))
      tellOutcome(await runCommands(commands), `${countOf(labels.length, 'token')} removed`, { undo })
    })
  return (
    <section className="award-part" aria-labelledby="award-fallen">
      <h3 id="award-fallen" className="subheading">
        The fallen
      </h3>
      <p className="small">
        {joinNames(labels)} still {labels.length === 1 ? 'lies' : 'lie'} on {joinNames(left.map(({ name }) => name))}.
      </p>
      <Button variant="secondary" className="justify-self-start" disabled={isBusy} onClick={() => void onePress(clear)}>
        Clear away
      </Button>
    </section>
  )
}
