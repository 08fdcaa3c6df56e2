/*
 * Runs the fight on screen: a roster of rows, cards for the opened combatants, and a foot bar that
 * passes the turn. The encounter comes in as a prop and goes back through change for edits and
 * play for turns, sorting and rolled initiative, so the component holds only what concerns the
 * view. Rows, cards and buttons find each other by element ids built on one prefix, which
 * scrolling and focus rely on. Character sheets add to the combatants only while the encounter's
 * campaign is open and the fight isn't locked.
 */
import { CircleQuestionMark } from 'lucide-react'
import { type ReactNode, useEffect, useId, useMemo, useRef, useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import type { OpenEncounter } from '#ledger/encounters/use-open-encounter.ts'
import { isSameTurn, useReadTurn } from '#ledger/encounters/use-read-turn.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { type Combatant, newCustomEnemy } from '#model/records/encounters/combatant.ts'
import { type Encounter, mostCombatants } from '#model/records/encounters/encounter.ts'
import { readWorld, type WorldState } from '#model/records/world/world-state.ts'
import { saidBySheet, sheetNote } from '#model/rules/encounters/party-combatants.ts'
import { withInitiative } from '#model/rules/encounters/rolled-initiative.ts'
import { actedBeforeTied, nextTurn, previousTurn, sortInitiative } from '#model/rules/encounters/turns.ts'
import { onePress } from '#platform/one-press.ts'
import { createStore, useStored } from '#platform/store.ts'
import { toast } from '#platform/toasts.ts'
import { FootBar } from '#shell/frame/foot-bar.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { Button } from '#ui/controls/button.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { NumberInput } from '#ui/controls/number-input.tsx'
import { LinkButton, TextButton } from '#ui/controls/text-button.tsx'
import { focusFirst, partsAround } from '#ui/focus-around.ts'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { withCombatants } from '#model/rules/encounters/with-combatants.ts'
import { useIsCampaignOpen } from '../use-is-campaign-open.ts'
import { AbsentCharacters, AddCharacter } from './add-character.tsx'
import { CombatantCard, HitPointStep, type LastHits } from './combatant-card.tsx'
import { CombatantRow, walkTurns } from './combatant-row.tsx'
import { RolledInitiative } from './rolled-initiative.tsx'
import { Placed, showRow, useOpenCards, useRoomBeside } from './open-cards.tsx'
import './battle.css'

/**
 * The encounter shown can be ahead of saved; the foot bar compares the two and offers to save the
 * turn when they differ.
 */
interface BattleTrackerProps {
  id: string
  /** Where the encounter is kept. */
  code: string
  encounter: Encounter
  change: OpenEncounter['change']
  play: OpenEncounter['play']
  /**
   * Stops edits, turns and additions, and cuts the combatants off from their sheets.
   */
  isLocked: boolean
  /**
   * Reaches the head only together with an open campaign, where it adds the fight plan to the link
   * to the maps.
   */
  isRunning: boolean
  /** A combatant that was just added, to be named first. */
  newId: string | undefined
  /** Whom the DM came to see, while the turn lasts. */
  soughtId: string | undefined
  onAdd: (combatantId: string) => void
  onBuild: () => void
  /** What other devices know, and the map tells if it `isShown`: players go by it until the encounter is saved. */
  saved: Encounter
  isShown: boolean
  save: () => void
}

/** By encounter: before a hit turns out to be wrong, the DM has looked at the map, where another tracker can stand open. */
const hitsByEncounter = createStore<Readonly<Partial<Record<string, LastHits>>>>({})
/**
 * One shared object, so an encounter without hits yields the same value at each render and the
 * memo that depends on it isn't rebuilt.
 */
const noHits: LastHits = {}

/** The fight: whose turn it is, and what is left of everybody. */
export function BattleTracker(props: BattleTrackerProps) {
  const { id, code, encounter, change, play, isLocked, newId, soughtId, onAdd, onBuild, saved } = props
  const { activeId, round, combatants } = encounter
  // Empty when the encounter belongs to a campaign other than the open one, which leaves the rows
  // without portraits.
  const purses = useCampaignPurses(code)
  const isHere = useIsCampaignOpen(code)
  // An encounter kept under 'device' can count as open too, but gets no offer to take over rolled
  // initiative.
  const isAtTable = isHere && code !== 'device'
  // Sheets go on after a fight that is over.
  const saidOf = (combatant: Combatant) => saidBySheet(isLocked ? nobody : purses, combatant)
  // Undefined before the first turn, and also when the id matches nobody. No name then stands in
  // the foot bar, and the cards stay with their rows.
  const active = findById(combatants, activeId)
  // Keeps the element ids of this tracker apart from those of any other component on the page.
  const prefix = useId()
  const placeOf = (combatantId: string) => `${prefix}${combatantId}`
  const { isBeside, measure } = useRoomBeside()
  // With somebody acting and room at the side, all open cards go into this one place. Otherwise it
  // is undefined, and each card is placed by its own row.
  const hand = active && isBeside ? `${prefix}hand` : undefined
  const cards = useOpenCards(active?.id, newId, soughtId)
  const [step, setStep] = useState(1)
  const lastHits = useStored(hitsByEncounter)[id] ?? noHits
  // The value goes to all cards through HitPointStep, so it is rebuilt only when the step, the
  // hits or the encounter change.
  const hitPointStep = useMemo(() => {
    // Reads the store at the moment of writing, so hits noted for other encounters since the last
    // render are kept.
    const setLastHits = (hits: LastHits) => hitsByEncounter.write({ ...hitsByEncounter.read(), [id]: hits })
    return { step, setStep, lastHits, setLastHits }
  }, [id, step, lastHits])
  // The turn with which the tracker opened, never updated. It limits the interest in soughtId to
  // that turn.
  const [first] = useState({ activeId, round })
  const isFirstTurn = first.activeId === activeId && first.round === round
  // Remembers the score with which the acting combatant began the turn, to tell a delay from an
  // ordinary score.
  const [turn, setTurn] = useState({ activeId, round, initiative: active?.initiative })
  // Set during render, so React draws again at once with the new turn and no frame compares the
  // new combatant with the old score. The condition is what keeps this from repeating without end.
  if (turn.activeId !== activeId || turn.round !== round) setTurn({ activeId, round, initiative: active?.initiative })
  // Somebody who began the turn at 15 and now has 12 is delaying, and sorting is told so. A score
  // that was blank at the start and is filled in now doesn't count.
  const isDelaying = typeof turn.initiative === 'number' && active?.initiative !== turn.initiative
  const ahead = actedBeforeTied(encounter)
  const tie = ahead && `${ahead.name} has acted already. Break the tie once ${active?.name}’s turn is over.`
  // Depends on the text alone, so the message comes once for each tie and not with each render.
  useEffect(() => {
    if (tie) toast.info(tie)
  }, [tie])
  // The one the DM came for goes first, but only during the opening turn and only if still in the
  // roster; after that the view follows whoever acts.
  const inView = (isFirstTurn && findById(combatants, soughtId ?? '')) || active
  const rowInView = inView && placeOf(inView.id)
  // The place in the order is watched along with the id: after sorting, the same row can stand
  // somewhere else and has to be brought into view again.
  const placeInView = inView && combatants.indexOf(inView)
  // Also runs when the room beside changes, because the cards then move and push the rows about.
  useEffect(() => {
    if (rowInView) showRow(document.getElementById(rowInView))
  }, [rowInView, placeInView, isBeside])

  useEffect(() => {
    if (!newId) return
    // Once only: the card is drawn again with each of its turns, and must not take the focus then.
    const name = document.getElementById(`${prefix}name-${newId}`)
    // Focus alone would make the browser scroll to the field, against the effect that brings a row
    // into view.
    name?.focus({ preventScroll: true })
    // With the text selected, typing replaces the name the new enemy came with.
    if (name instanceof HTMLInputElement) name.select()
  }, [prefix, newId])

  const roster = useRef<HTMLOListElement>(null)
  const count = combatants.length
  // The count at the previous effect, kept in a ref because changing it must not cause a render.
  const lastCount = useRef(count)
  useEffect(() => {
    // Whoever was removed took the focus along. The last one took the roster, too.
    const isAdrift = count < lastCount.current && document.activeElement === document.body
    // The roster comes first, which tabIndex -1 makes focusable from code, and then its
    // neighbours. Focus that rests on a real control is left alone, since isAdrift asks for it to
    // be on the body.
    if (isAdrift) focusFirst([roster.current, ...partsAround(roster.current)])
    // Written when the roster grows, too. Going from 4 to 6 and then to 5 has to count as a
    // removal.
    lastCount.current = count
  }, [count])

  // The enemy is made before the change, so the roster and onAdd get the same id.
  const add = async () => {
    const enemy = newCustomEnemy(randomId())
    // Goes through withCombatants, as characters who join do, instead of appending to the list
    // here.
    change((now) => withCombatants(now, [enemy]))
    onAdd(enemy.id)
  }
  const isRead = useReadTurn(encounter, isSameTurn(encounter, saved))
  // Takes the step as a function, so Next and Previous share the same guards. If the encounter has
  // moved on since it was drawn, now is returned as it is; otherwise two windows pressing Next on
  // the same turn would skip somebody.
  const pass = (turn: typeof nextTurn) =>
    void onePress(async () => {
      // The same turn may pass in another window at this moment.
      if (isRead()) play((now) => (isSameTurn(now, encounter) ? turn(now) : now))
    })
  /** For what is pressed in a line that goes then, and would take the focus along. */
  const focusNextTurn = () => document.getElementById(`${prefix}next`)?.focus()
  // Shown in one of two places: in the head once there are combatants, else below the text of the
  // empty roster. At the limit only the custom button needs disabling, as the character menu hides
  // itself.
  const joining = (
    <>
      <Button
        variant="secondary"
        disabled={isLocked || combatants.length >= mostCombatants}
        onClick={() => void onePress(add)}
      >
        Add combatant
      </Button>
      {!isLocked && <AddCharacter id={id} code={code} encounter={encounter} change={change} />}
    </>
  )
  return (
    <>
      <div ref={measure} className="content battle">
        <BattleHead id={id} isRunning={isHere && props.isRunning}>
          <label className="battle-round">
            <span>Round</span>
            <NumberInput
              className="input--count"
              min={1}
              value={round}
              aria-invalid={!(round >= 1)}
              disabled={isLocked}
              onChange={(value) => change((now) => ({ ...now, round: value }))}
            />
          </label>
          <Button
            variant="secondary"
            disabled={isLocked || combatants.length < 2}
            onClick={() => play((now) => sortInitiative(now, isDelaying))}
          >
            Sort initiative
          </Button>
          {combatants.length > 0 && joining}
        </BattleHead>
        {combatants.length === 0 && (
          <>
            <p>
              No combatants yet. Add a custom combatant or open{' '}
              <TextButton onClick={onBuild}>Builder &amp; generator</TextButton>.
            </p>
            {/* On a phone, what stands in the head slides out of sight. */}
            <div className="actions">{joining}</div>
          </>
        )}
        {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- arrow keys lead from row to row */}
        <ol ref={roster} tabIndex={-1} className="battle-roster" onKeyDown={walkTurns}>
          {combatants.map((combatant) => (
            <CombatantRow
              key={combatant.id}
              elementId={placeOf(combatant.id)}
              combatant={combatant}
              portrait={findById(purses, combatant.id)?.portrait}
              sheetNote={sheetNote(saidOf(combatant))}
              isActing={combatant === active}
              isOpen={cards.isOpen(combatant.id)}
              onPress={cards.press}
            />
          ))}
        </ol>
        <div id={`${prefix}hand`} className="battle-hand" />
        <HitPointStep value={hitPointStep}>
          {combatants
            .filter((combatant) => cards.isOpen(combatant.id))
            .map((combatant) => (
              <Placed
                key={combatant.id}
                place={hand ?? placeOf(combatant.id)}
                rowId={placeOf(combatant.id)}
                isFirst={hand !== undefined && combatant === active}
                isWanted={cards.isWanted(combatant.id)}
              >
                <CombatantCard
                  combatant={combatant}
                  {...saidOf(combatant)}
                  isActing={combatant === active}
                  isLocked={isLocked}
                  nameFieldId={`${prefix}name-${combatant.id}`}
                  change={change}
                  play={play}
                />
              </Placed>
            ))}
        </HitPointStep>
        {/* Before the fight all cards lie open, and whoever writes down eight foes would go back past all of them. */}
        {!active && !isLocked && combatants.length > 0 && combatants.length < mostCombatants && (
          <div className="actions">
            <Button variant="secondary" onClick={() => void onePress(add)}>
              Add another combatant
            </Button>
          </div>
        )}
      </div>
      <FootBar label="Turn order" className="battle-turns" onKeyDown={walkTurns}>
        {isHere && !isLocked && (
          <AbsentCharacters
            encounter={encounter}
            onLeave={(ids) => {
              // Focus moves before the change, while the pressed button still exists.
              focusNextTurn()
              // Filters the encounter as it is by then, so combatants who were added in the
              // meantime stay.
              change((now) => ({ ...now, combatants: now.combatants.filter(({ id }) => !ids.has(id)) }))
            }}
          />
        )}
        {isAtTable && !isLocked && (
          <RolledInitiative
            code={code}
            encounter={encounter}
            onTake={(rolled) => {
              // The line can vanish once the rolls are taken, so focus leaves it first.
              focusNextTurn()
              play((now) => withInitiative(now, rolled))
            }}
          />
        )}
        {props.isShown && !isSameTurn(saved, encounter) && (
          <div role="status" className="battle-behind">
            {turnText(findById(saved.combatants, saved.activeId))}
            <LinkButton
              onClick={() => {
                // Saving makes both turns the same and removes this line with its button, hence
                // the focus beforehand.
                focusNextTurn()
                props.save()
              }}
            >
              Save the turn
            </LinkButton>
          </div>
        )}
        <Button variant="secondary" disabled={isLocked || combatants.length === 0} onClick={() => pass(previousTurn)}>
          <span className="arrow battle-arrow arrow--back" />
          <span>
            Prev<span className="battle-unseen">ious turn</span>
          </span>
        </Button>
        <p aria-live="polite">
          {/* One text: of two, only the number that has changed would be read out. */}
          <span className="small hint">{`Round ${round}`}</span>
          {active && <strong>{active.name}</strong>}
        </p>
        <Button id={`${prefix}next`} disabled={isLocked || combatants.length === 0} onClick={() => pass(nextTurn)}>
          Next turn <span className="arrow battle-arrow">▶</span>
        </Button>
      </FootBar>
    </>
  )
}

/**
 * Names the one who acts in the saved encounter, not in the one on screen. No match, as before the
 * first turn, gives the second text.
 */
const turnText = (acting: Combatant | undefined) =>
  acting ? `On the map it’s still ${acting.name}’s turn.` : 'On the map, nobody has a turn yet.'

/**
 * A single empty list, so those who get it see no change from render to render.
 */
const nobody: readonly Purse[] = []

/** Those of the encounter's campaign, while it is the open one. */
function useCampaignPurses(code: string): readonly Purse[] {
  // Both hooks run at each render and the choice comes after them. Purses of another campaign are
  // held back, so that no combatant is matched with a stranger's sheet.
  const purses = useLedgerValue((table) => table.purses) ?? nobody
  return useIsCampaignOpen(code) ? purses : nobody
}

/** Where it is fought, else where it is prepared, else where a fight can be: only a map with a grid has room for one. */
function fightMapId({ combat, maps }: WorldState, id: string): string | undefined {
  // A fight under way wins: if it runs on one map while another map is prepared for the same
  // encounter, the first is opened. Without either, the first map with a grid is taken, and
  // without a grid anywhere the result is undefined.
  if (combat?.encounterId === id) return combat.mapId
  return (maps.find(({ encounterId }) => encounterId === id) ?? maps.find(({ grid }) => grid))?.id
}

/**
 * Draws the title, the help that folds out and the link to the maps; the controls come from the
 * tracker as children, so their state stays there.
 */
function BattleHead({ id, isRunning, children }: { id: string; isRunning: boolean; children: ReactNode }) {
  const [isHelpOpen, setHelpOpen] = useState(false)
  // The world is read out of the journal inside the selector, and only the map's id comes back.
  const map = useLedgerValue((table) => fightMapId(readWorld(table.journal.world), id))
  // Spreading false adds no key, so a missing map isn't written out as the word “undefined”. A
  // running fight on map m1 gives map=m1&plan=fight; with neither, the query is empty.
  const address = { ...(map !== undefined && { map }), ...(isRunning && { plan: 'fight' }) }
  return (
    <>
      <div className="battle-head">
        <h3 className="subheading">
          <FantasyIcon ui="Encounters" size={24} className="fantasy-icon--plain" /> Initiative &amp; combat
        </h3>
        <IconButton label="How the tracker works" aria-expanded={isHelpOpen} onClick={() => setHelpOpen(!isHelpOpen)}>
          <CircleQuestionMark className="ico" aria-hidden />
        </IconButton>
        <div className="filters">
          <ArrowLink href={`/maps?${new URLSearchParams(address).toString()}`}>Open combat maps</ArrowLink>
          {children}
        </div>
      </div>
      {isHelpOpen && (
        <div className="battle-help small">
          <p>
            In Maps, enable a grid, enter tile mode and use this saved campaign encounter&apos;s roster. Token positions
            share through campaign commands; turns, HP and loot stay in this tracker.
          </p>
          <p>
            Enter physical initiative rolls, adjust HP and conditions, and choose any active combatant. Scores stay in
            place while you enter them. The highest begins; ties keep their roster order unless you break one with 14.5,
            and blank scores go last. Press Sort initiative when somebody joins, rolls later or delays. Each combatant
            shows its side: ◆ ally, ✕ enemy. Turns pass over defeated creatures. Effects are handled by the DM.
            <span className="for-keys">
              {' '}
              By keyboard, ↑ and ↓ lead along the rows and to Next turn, Enter from a row to its card or from one
              initiative to the next, and Esc back.
            </span>
          </p>
        </div>
      )}
    </>
  )
}
