/*
 * Tells how a fight on the map stands, as one status line or as a strip with the order of turns.
 * Both are drawn from what the caller passes in; the strip also asks the ledger and the seat
 * whether the player still has a character. Neither holds state of its own, only the strip a
 * reference to its list, which it scrolls when another token's turn comes.
 */
import { useEffect, useRef } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import type { MapCombatHud, MapCombatOrder } from '#model/records/world/map-combat.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import type { TurnMovement } from '#model/rules/maps/map-combat.ts'
import { Person } from '#ui/icons/person.tsx'
import { actingPhrase, tokenInitial } from '../tokens/token-look.ts'
import { usePortraits } from '../tokens/use-portraits.ts'
import { MovementChips } from './movement-chips.tsx'
import type { MapFight } from './use-map-fight.ts'
import './turns.css'

interface MapCombatStatusProps {
  map: MapRecord
  fight: MapFight
  /** The tracker stands beside it, and tells each turn itself. */
  isSilent?: boolean
}

/** How the fight goes, in one line beside the map's name. */
export function MapCombatStatus({ map, fight, isSilent = false }: MapCombatStatusProps) {
  const isDm = useSeat().role === 'dm'
  const { isOn, isReading, hud, fault, encounter } = fight
  // Nothing is drawn while the fight is off, or while there is no view, no fault and no reading
  // under way. Below, a view wins over a fault, so one that is already there stays visible when a
  // fault comes up beside it.
  if (!isOn || !(isReading || hud || fault)) return null
  // The encounter is searched only when the view names no active token. The name found is for
  // screen readers, next to the words that no active token is revealed.
  const acting = !hud?.activeTokenId && findById(encounter?.body.combatants ?? [], encounter?.body.activeId ?? '')
  return (
    <p role="status" aria-live={isSilent ? 'off' : undefined} aria-label="Map combat status" className="map-turn-line">
      {hud ? (
        <>
          {stageText(hud, isDm)}
          {hud.status !== 'concluded' && (
            <>
              {' · '}
              <strong>{turnText(map, hud)}</strong>
              {/* Others see it in the order beside the map. */}
              {acting && <span className="read-aloud"> · {acting.name}</span>}
            </>
          )}
        </>
      ) : fault ? (
        'Combat view unavailable. Refresh or check connection status.'
      ) : (
        'Opening combat view…'
      )}
    </p>
  )
}

/**
 * The DM is pointed to the loot at the end, others just learn that it is over. A round is named
 * for any status besides concluded and draft.
 */
function stageText({ status, round }: MapCombatHud, isDm: boolean): string {
  if (status === 'concluded') return isDm ? 'Concluded · review loot' : 'The fight is over'
  return status === 'draft' ? 'Prepared encounter' : `Round ${round}`
}

/**
 * An active token that isn't among the map's tokens reads the same as none at all.
 */
function turnText({ tokens = [] }: MapRecord, { activeTokenId = '' }: MapCombatHud): string {
  const acting = findById(tokens, activeTokenId)
  return acting ? `${acting.label}’s turn` : 'No revealed active token'
}

interface TurnStripProps {
  map: MapRecord
  movement: TurnMovement
  order: MapCombatOrder
  speedFeet: number | undefined
}

/** Whose turn it is, as players see it: their own is laid before them on paper. */
export function TurnStrip({ map, movement, order, speedFeet }: TurnStripProps) {
  const { round, acting, myTurn } = movement
  const { tokens = [] } = map
  const { purseIds } = useSeat()
  // True when none of the seat's purses is a character in the campaign any more. It only chooses
  // between the two messages at the end, for a player without an entry of their own in the order.
  const isGone = useLedgerValue(
    ({ purses }) => !purses.some(({ id, kind }) => kind === 'character' && purseIds.includes(id)),
  )
  const portraits = usePortraits()
  const list = useRef<HTMLOListElement>(null)
  const actingId = acting?.tokenId
  // Finds the acting entry by its aria-current attribute. The entries leave that out when
  // inactive; a written "false" would match as well, and the first entry would be taken. It runs
  // again only when the acting token changes, so a list scrolled by hand stays put during a turn.
  useEffect(() => {
    const disc = list.current?.querySelector<HTMLElement>('[aria-current]')
    // Brings the entry's left edge to the middle of the list: at 300 in a list 200 wide, it
    // scrolls to 200. An entry at 50 gives -50, which the browser treats as 0.
    if (list.current && disc) list.current.scrollLeft = disc.offsetLeft - list.current.clientWidth / 2
  }, [actingId])
  return (
    <section className="turn-strip" data-tone={myTurn ? 'paper' : undefined}>
      {/* The order and each step of the way would be said again with every turn. */}
      <p role="status" data-news aria-label="Map combat status">
        <span className="small hint">Round {round}</span>{' '}
        <strong>{myTurn ? `Your turn: ${acting?.label}` : actingPhrase(movement, tokens)}</strong>
      </p>
      <ol ref={list} aria-label="Turn order">
        {order.entries.map(({ tokenId, label, active, own }) => {
          // May be missing, as an entry needs no figure on the map. Only a token that is found and
          // isn't a character gets an initial; all others are drawn as persons.
          const token = findById(tokens, tokenId)
          return (
            <li key={tokenId} title={label} aria-current={active || undefined}>
              {token && token.kind !== 'character' ? (
                <span aria-hidden className="who is-foe">
                  {tokenInitial(token)}
                </span>
              ) : (
                // Without a figure on the map, a character stands here by the id of the purse.
                <Person name={label} portrait={portraits.get(token?.entityId ?? tokenId)} />
              )}
              <span className="read-aloud">{own ? `${label} (you)` : label}</span>
            </li>
          )
        })}
      </ol>
      {order.entries.some(({ own }) => own) ? (
        <MovementChips movement={movement} speedFeet={speedFeet} />
      ) : (
        <p className="map-guide">
          {isGone
            ? 'Your character isn’t in the campaign any more. Home leads on.'
            : 'You aren’t in this fight. The DM can add you.'}
        </p>
      )}
    </section>
  )
}
