import clsx from 'clsx'
import type { ReactNode } from 'react'
import { reportFailure, runCommand, tellOutcome } from '#ledger/run.ts'
import { useTable } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { findById } from '#model/base/index-of-id.ts'
import { joinNames } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { characterSheetView, importedSheetOf, isUnfinishedSheet } from '#model/rules/characters/character-sheet-view.ts'
import { readyLevel } from '#model/rules/characters/experience.ts'
import { mayEditSheetField } from '#model/rules/characters/may-edit-sheet-field.ts'
import { characterPlacement, isAlone, isPlayerCharacter } from '#model/rules/party/character-placement.ts'
import { onePress } from '#platform/one-press.ts'
import type { CommandOutcome } from '#rooms/command-outcome.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { useAction } from '#shell/use-action.ts'
import { LinkButton } from '#ui/controls/text-button.tsx'
import { useKeptFocus } from '#ui/use-kept-focus.ts'

/** Characters who aren't finished, or are ready for a new level, while their players may write neither on the sheet. */
function shutOutCharacters(table: CampaignTable): Purse[] {
  return table.purses.filter((purse) => {
    if (!isPlayerCharacter(table, purse) || mayEditSheetField(purse, 'level')) return false
    const sheet = characterSheetView(purse, [], importedSheetOf(table, purse.id))
    return isUnfinishedSheet(sheet) || readyLevel(sheet) !== null
  })
}

interface ForAllProps {
  characters: readonly Purse[]
  commandsFor: (purse: Purse) => DeviceCommand[]
  /** The button that sends them. */
  label: string
  /** What is told once they are done, before the names. */
  told: string
  children: ReactNode
  after?: string | false
  /** Only says how it is, for as long as the DM wants it so. */
  isQuiet?: boolean
}

/** A word to the DM of a room, with one press for all whom it is about: five players at once can’t wait for five menus. */
function ForAll({ characters, commandsFor, label, told, children, after, isQuiet = false }: ForAllProps) {
  const { seats } = useRoomState()
  const { isBusy, whileBusy } = useAction()
  const isAnybodyHere = seats.some(({ purseId }) => purseId && findById(characters, purseId))
  const keepFocus = useKeptFocus(isAnybodyHere)
  const send = async () => {
    keepFocus()
    let outcome: CommandOutcome | undefined
    for (const command of characters.flatMap(commandsFor)) outcome = await runCommand(command)
    if (outcome) tellOutcome(outcome, `${told} ${joinNames(characters.map(({ name }) => name))}.`)
  }
  if (!isAnybodyHere) return null
  return (
    <p className={clsx('py-3', isQuiet && 'small hint')}>
      {children}{' '}
      <LinkButton disabled={isBusy} onClick={() => void whileBusy(() => onePress(() => reportFailure(send)))}>
        {label}
      </LinkButton>
      {after}
    </p>
  )
}

/**
 * Lets the DM of a room open the sheets that wait for their players, wherever a level is given. It opens those of who
 * hasn't joined yet, too: on a first evening, players come one after the other.
 */
export function ShutOutPlayers() {
  const table = useTable()
  const { role, viewOnly } = useRoomState()
  return (
    <ForAll
      characters={role === 'dm' && table ? shutOutCharacters(table) : []}
      commandsFor={({ id: purseId }) => [{ kind: 'character-editing', purseId, allowed: true }]}
      label="Allow character editing"
      told="Character editing is allowed for"
      after={viewOnly && ' What they write waits until you resume play.'}
    >
      Some players have an unfinished character or a new level that they can’t fill in yet.
    </ForAll>
  )
}

/**
 * Whoever missed an evening may still be away when somebody sits down as them, mostly in the town where the party was. They may
 * stay so: a seat doesn't tell who is at the table, or on a way of their own.
 */
export function LeftBehindPlayers() {
  const table = useTable()
  const { role, seats } = useRoomState()
  if (role !== 'dm' || !table) return null
  const characters = table.purses.filter(
    (purse) => isAlone(table, purse) && seats.some(({ purseId }) => purseId === purse.id),
  )
  return (
    <ForAll
      characters={characters}
      commandsFor={(purse) => {
        const before = characterPlacement(table, purse)
        const { visible, sheetVisible } = before
        const back = { inParty: true, locationId: null, visible, sheetVisible }
        return [{ kind: 'character-position', purseId: purse.id, before, ...back }]
      }}
      label="Take them along"
      told="Back in the party:"
      isQuiet
    >
      Away from the party, though somebody plays them: {joinNames(characters.map(({ name }) => name))}. Splits, awards
      and fights leave them out.
    </ForAll>
  )
}

const possessions = ['coins', 'equipment'] as const

const allowPossessions =
  (allowed: boolean) =>
  ({ id: purseId }: Purse) =>
    possessions.map((permission) => ({ kind: 'character-permission', purseId, permission, allowed }) as const)

/**
 * Open sheets leave coins and goods to the DM. Whoever moves in from paper has to enter those, too, and nobody should go
 * on doing so unnoticed: no end of a session locks them again.
 */
export function OwnPossessions() {
  const table = useTable()
  const { role } = useRoomState()
  if (role !== 'dm' || !table) return null
  const characters = table.purses.filter((purse) => isPlayerCharacter(table, purse))
  // Coins say nothing: many DMs hand out the starting gold, and leave the equipment to the players.
  const isEmptyHanded = ({ id }: Purse) => !table.holdings.some(({ purseId }) => purseId === id)
  return (
    <>
      <ForAll
        characters={characters.filter(
          (purse) =>
            purse.editingAllowed &&
            isEmptyHanded(purse) &&
            !possessions.every((part) => mayEditSheetField(purse, part)),
        )}
        commandsFor={allowPossessions(true)}
        label="Allow coins and items"
        told="Coins and items can be entered for"
      >
        Some players have no items yet, and can’t enter their own.
      </ForAll>
      <ForAll
        characters={characters.filter((purse) => possessions.some((part) => mayEditSheetField(purse, part)))}
        commandsFor={allowPossessions(false)}
        label="Lock them again"
        told="Coins and items are locked for"
        isQuiet
      >
        Some players can change their own coins or items.
      </ForAll>
    </>
  )
}
