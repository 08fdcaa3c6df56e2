import { useState } from 'react'
import { useLedgerState } from '#ledger/use-ledger.ts'
import type { Faction } from '#model/records/factions/faction.ts'
import type { FeatureProps } from '#shell/features/feature-screen.tsx'
import { FormMessages } from '#shell/form-messages.tsx'
import { useLocationCommand } from '#shell/use-location-command.ts'
import { Button } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { FactionCard } from './faction-card.tsx'
import { FactionEditor } from './faction-editor.tsx'
import { PlayerFactions } from './player-factions.tsx'
import { useFactionData } from './use-faction-data.ts'
import './factions.css'

/** Who has a say in the world, and what they think of the party. */
export function FactionsScreen({ dm }: FeatureProps) {
  const { ready } = useLedgerState()
  if (!ready) return <p role="status">Loading…</p>
  return dm ? <FactionManager /> : <PlayerFactions />
}

function FactionManager() {
  const { factions } = useFactionData()
  const [news, setNews] = useState('')
  const active = factions.filter(({ deleted }) => !deleted)
  const deleted = factions.filter((faction) => faction.deleted)
  return (
    <>
      <p className="hint faction-words">
        Guilds, cults and houses that judge the party. Each character has renown with a faction from −1000 to 1000; the
        party's attitude is the middle score of the characters travelling with the party, and its tier sets prices at
        the shops the faction controls. Renown gains earn Favor. New factions stay hidden from players until you reveal
        them; hidden factions still change prices, and players see that as "Local standing".
      </p>
      {active.length === 0 && <p className="hint">No factions yet.</p>}
      {active.map((faction) => (
        <FactionCard key={faction.id} faction={faction} onGone={setNews} />
      ))}
      <FormMessages error="" notice={news} />
      <section className="faction" aria-labelledby="add-faction">
        <h2 id="add-faction" className="heading">
          Add a faction
        </h2>
        <FactionEditor before={null} />
      </section>
      {deleted.length > 0 && (
        <FoldSection title="Deleted factions" hint={`${deleted.length} kept as history`}>
          <ul className="favors">
            {deleted.map((faction) => (
              <FactionRestoreButton key={faction.id} faction={faction} onRestored={setNews} />
            ))}
          </ul>
        </FoldSection>
      )}
    </>
  )
}

function FactionRestoreButton({ faction, onRestored }: { faction: Faction; onRestored: (notice: string) => void }) {
  const { id: factionId, revision, name } = faction
  const { isBusy, error, send } = useLocationCommand([factionId, revision].join('|'))
  const restore = () =>
    send({ kind: 'faction-delete', factionId, revision, deleted: false }, 'Faction restored.', onRestored)
  return (
    <li className="favor">
      <p className="favor-name">{name}</p>
      <div className="favor-actions">
        <Button variant="ghost" aria-label={`Restore: ${name}`} disabled={isBusy} onClick={() => void restore()}>
          Restore
        </Button>
      </div>
      <FormMessages error={error} notice="" />
    </li>
  )
}
