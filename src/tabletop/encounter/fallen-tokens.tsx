/*
 * Lists the tokens of a fight's fallen on all maps with a grid, and lets the DM remove them
 * together with a way to undo it. What it shows is worked out from the ledger at each render, so
 * it disappears once no such token is left.
 */
import { runCommands, tellOutcome } from '#ledger/run.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { countOf, joinNames } from '#model/base/text.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { type Fight, fallenTokens } from '#model/rules/maps/map-combat.ts'
import { removeTokens, takeBackTokens } from '#model/rules/maps/token-placements.ts'
import { onePress } from '#platform/one-press.ts'
import { useAction } from '#shell/use-action.ts'
import { Button } from '#ui/controls/button.tsx'

interface FallenTokensProps {
  fight: Pick<Fight, 'id' | 'body'>
  className?: string
}

/** Who fell stays on the map until the DM takes them away, and looks alive there once the fight has left it. */
export function FallenTokens({ fight, className }: FallenTokensProps) {
  const { isBusy, report } = useAction()
  const maps = useLedgerValue((table) => readWorld(table.journal.world).maps) ?? []
  // Keeps the shape that `removeTokens` takes, with the map's name added for the sentence below.
  const left = maps.flatMap(({ id: mapId, name, grid, tokens }) => {
    const fallen = fallenTokens(tokens, fight)
    return grid && fallen.length > 0 ? { name, mapId, grid, tokens: fallen } : []
  })
  // Counts tokens, not fighters: one who fell and has a token on two maps gives 2 here but one
  // label, so the text says "lies" and the notice counts 2 tokens.
  const tokens = left.flatMap((map) => map.tokens)
  if (tokens.length === 0) return null
  // A fight that went on elsewhere may have left a token of each on both maps.
  const labels = [...new Map(tokens.map(({ combatantId, label }) => [combatantId, label])).values()]
  const clear = () =>
    report(async () => {
      // The commands are built once and kept for the undo, which has to reverse exactly these:
      // after the removal, a new render finds nothing in `left`.
      const commands = removeTokens(left)
      const undo = () => void report(() => runCommands(takeBackTokens(commands)))
      tellOutcome(await runCommands(commands), `${countOf(tokens.length, 'token')} removed`, { undo })
    })
  return (
    <section className={className} aria-labelledby="fallen-tokens">
      <h3 id="fallen-tokens" className="subheading">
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
