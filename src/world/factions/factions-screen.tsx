/*
 * Shows the factions of the world, to the DM with everything needed to manage them and to players
 * in a view of their own. The id in the address decides what is open, and it reaches both views
 * through the same two props. The DM's side joins that id with the faction data to choose between
 * the list, the form that adds a faction and a single record. Forms hand their outcome back up,
 * because adding, deleting or restoring takes away the component that sent the command. That
 * outcome is kept with the place it belongs to, and is shown only there.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import type { ToldOutcome } from '#ledger/use-outcome-text.ts'
import { useLedgerState } from '#ledger/use-ledger.ts'
import type { Faction } from '#model/records/factions/faction.ts'
import { FeatureActions, type FeatureProps } from '#shell/features/feature-screen.tsx'
import { FormMessages } from '#shell/form-messages.tsx'
import { useAddressedRecord } from '#shell/links/use-addressed-record.ts'
import { useLocationCommand } from '#shell/use-location-command.ts'
import { Button } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { ListWithRecord, RecordHead } from '#ui/lists/list-with-record.tsx'
import { FactionBoard } from './faction-board.tsx'
import { FactionEditor } from './faction-editor.tsx'
import { FactionRecord } from './faction-record.tsx'
import { PlayerFactions } from './player-factions.tsx'
import { useFactionData, useFactionViews } from './use-faction-data.ts'
import './factions.css'

export interface FactionsProps {
  /**
   * A faction's id, `'new'` for the form that adds one, or undefined for the list.
   */
  openId: string | undefined
  /** Opens a faction, or the list. `saved`: nothing is lost by it, so nothing is asked. */
  open: (factionId?: string, saved?: boolean) => void
}

/** Who has a say in the world, and what they think of the party. */
export function FactionsScreen({ dm }: FeatureProps) {
  const { ready } = useLedgerState()
  const { openId, open } = useAddressedRecord('faction')
  // Comes after the hooks, so that they run in the same order on each render. The view below
  // mounts only once the ledger is ready.
  if (!ready) return <p role="status">Loading…</p>
  // Two components instead of one with branches, so each has its own hooks and state.
  const Factions = dm ? FactionManager : PlayerFactions
  return <Factions openId={openId} open={open} />
}

function FactionManager({ openId, open }: FactionsProps) {
  const views = useFactionViews()
  const { factions } = useFactionData()
  /** What became of a faction that was added or deleted: its form went with it. */
  const [news, setNews] = useState<{ at: string | undefined; told: ToldOutcome }>()
  const deleted = factions.filter((faction) => faction.deleted)
  const isNew = openId === 'new'
  const view = views.find(({ faction }) => faction.id === openId)
  // An id that matches no view counts as no id at all: the list is shown, with its extra sections
  // below, and not an empty record.
  const shownId = isNew ? 'new' : view?.faction.id
  const show = (factionId?: string) => {
    // Whoever moves on by hand has read the message; without this it would be back on returning to
    // the same place.
    setNews(undefined)
    open(factionId)
  }
  // `at` is the faction under which the outcome is told; left out, as it is after a restore, it
  // means the list.
  const tell = (told: ToldOutcome, at?: string) => {
    setNews({ at, told })
    // The form has just been saved, so `open` is told to ask nothing. If the address already names
    // the right place, it is left alone.
    if (at !== openId) open(at, true)
  }
  // Compared with `shownId`, not `openId`, so the message waits until its faction can be shown.
  // After an addition the news may carry the new id while `'new'` is still open: nothing appears
  // until the two agree. For the list both are undefined, which matches too.
  const notice = news && news.at === shownId && <FormMessages error="" notice={news.told} />
  return (
    <>
      <FeatureActions>
        <Button variant={shownId ? 'secondary' : 'primary'} className="as-icon" onClick={() => show('new')}>
          <Plus className="ico" aria-hidden />
          <span>Add a faction</span>
        </Button>
      </FeatureActions>
      <ListWithRecord
        name="Factions"
        openId={shownId}
        title={isNew ? 'Add a faction' : view?.faction.name}
        onClose={() => show()}
        list={
          <>
            {!shownId && notice}
            {views.length === 0 ? (
              <p className="hint">No factions yet.</p>
            ) : (
              <FactionBoard views={views} openId={shownId} onOpen={show} />
            )}
          </>
        }
      >
        {isNew && (
          <>
            <RecordHead title="Add a faction" onClose={() => show()} />
            <FactionEditor before={null} onDone={tell} />
          </>
        )}
        {view && (
          <FactionRecord view={view} onClose={() => show()} onGone={tell}>
            {notice}
          </FactionRecord>
        )}
      </ListWithRecord>
      {!shownId && (
        <div className="border-t border-ruled">
          <FoldSection
            look="line"
            title="How renown works"
            hint="Renown, attitude, Favor, and what players see"
            defaultOpen={views.length === 0}
          >
            <p className="max-w-184">
              Guilds, cults and houses that judge the party. Each character has renown with a faction from −1000 to
              1000; the party's attitude is the middle score of the characters travelling with the party, and its tier
              sets prices at the shops the faction controls. Renown gains earn Favor. New factions stay hidden from
              players until you reveal them; hidden factions still change prices, and players see that as "Local
              standing".
            </p>
          </FoldSection>
          {deleted.length > 0 && (
            <FoldSection look="line" title="Deleted factions" hint={`${deleted.length} kept as history`}>
              <ul className="faction-entries">
                {deleted.map((faction) => (
                  <FactionRestoreButton key={faction.id} faction={faction} onRestored={tell} />
                ))}
              </ul>
            </FoldSection>
          )}
        </div>
      )}
    </>
  )
}

function FactionRestoreButton({ faction, onRestored }: { faction: Faction; onRestored: (told: ToldOutcome) => void }) {
  const { id: factionId, revision, name } = faction
  const { isBusy, error, send } = useLocationCommand([factionId, revision].join('|'))
  // Restoring is the delete command with `deleted: false`. The outcome goes to the parent, since
  // this line leaves the list once the faction is no longer deleted; an error stays here, next to
  // its button.
  const restore = () =>
    send({ kind: 'faction-delete', factionId, revision, deleted: false }, 'Faction restored.', onRestored)
  return (
    <li className="list-line faction-entry">
      <p className="faction-name">{name}</p>
      <Button variant="ghost" aria-label={`Restore: ${name}`} disabled={isBusy} onClick={() => void restore()}>
        Restore
      </Button>
      <FormMessages error={error} notice="" />
    </li>
  )
}
