/*
 * Turns what the DM does with tokens into commands, sends them and tells the outcome, mostly with
 * a way to undo it. Two inner helpers serve several actions through tools.act: edit changes tokens
 * where they are, and place takes them to another map or away, each deriving its undo from what it
 * sent. moveParty runs a batch of its own and also switches the map on view. All of them work on
 * the map and table given at the start, so they must be made anew when either changes.
 */
import { randomId } from '#contract/cryptography.ts'
import { countOf } from '#model/base/text.ts'
import { must } from '#model/base/refusal.ts'
import { tokenSizeLabels } from '#model/rules/maps/tokens.ts'
import { reportCommand, reportFailure, runBatch, runCommand, runCommands, tellOutcome } from '#ledger/run.ts'
import { failureText } from '#platform/failure-text.ts'
import { getSnapshot } from '#ledger/snapshot.ts'
import { wayToPlayers } from '#maps/share-with-players.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import type { MapToken } from '#model/records/world/map-token.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import type { TokenSizeClass } from '#model/records/world/token-size.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { mapEncounterId } from '#model/rules/maps/map-combat.ts'
import {
  keptPlace,
  mapEntryView,
  partyMoveBack,
  partyMoveCommands,
  type PartyMoveOptions,
  partyMoveSummary,
  playersFollow,
  sendTokensCommands,
} from '#model/rules/maps/party-move.ts'
import { removeTokens, takeBackTokens, type TokenPlacement } from '#model/rules/maps/token-placements.ts'
import { resizeToken } from '#model/rules/maps/resize-token.ts'
import { mainGroupId } from '#model/records/party/party-group.ts'
import { groupBadge } from '#model/rules/party/group-badge.ts'
import { travellersName } from '#model/rules/party/group-members.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { toast } from '#platform/toasts.ts'
import { addTokensToInitiative, removeTokensFromCombat } from '../turns/initiative-changes.ts'
import { bringPartyAlong } from '../groups/bring-party.ts'
import { fogOver } from '../tools/placement.ts'
import type { Toolbox } from '../tools/toolbox.ts'
import type { MapViewportProps } from '../view/viewport-props.ts'

interface TokenActionsInput {
  map: MapRecord
  table: CampaignTable
  tools: Pick<Toolbox, 'act' | 'selection'>
  selectMap: MapViewportProps['selectMap']
}

const mostEdited = 100

/** What the DM does with tokens, from the menu, the wheel or the dock. */
export function tokenActionsOn({ map, table, tools, selectMap }: TokenActionsInput) {
  const { grid } = map
  // Read once, so joinFight and leaveFight mean the fight that was known when these actions were
  // made.
  const encounterId = mapEncounterId(map, readWorld(table.journal.world).combat)
  const edit = (tokens: readonly MapToken[], change: (token: MapToken) => MapToken, done?: string) => {
    // Each edit carries the whole token as it was and as it will be, which later makes the undo a
    // mere swap.
    const edits = tokens.map((before) => ({ tokenId: before.id, before, token: change(before) }))
    const command = { kind: 'map-tokens-edit' as const, mapId: map.id }
    tools.act(
      () => {
        // 101 tokens are refused as a whole, not cut down to the first 100. The check runs when
        // act asks for the command, not while the edits are prepared.
        must(edits.length <= mostEdited, `Change at most ${mostEdited} tokens at once.`)
        return { ...command, edits }
      },
      (outcome) => {
        // Hiding a token sends 'party' as before and 'dm' as the new state; the way back sends
        // 'dm' as before and 'party' as the new one.
        const back = edits.map(({ tokenId, before, token }) => ({ tokenId, before: token, token: before }))
        const undo = () => void reportCommand({ ...command, edits: back }, {})
        // Without done, no toast and no undo come from here. That holds for lock, for showing
        // tokens, and for hiding when no character is among them.
        if (done) tellOutcome(outcome, done, { undo })
      },
    )
  }
  /** Nothing that leaves the map stays selected. */
  const place = (commands: readonly TokenPlacement[], done: string, next?: ReturnType<typeof wayToPlayers>) =>
    tools.act(commands, (outcome) => {
      tools.selection.select([])
      const undo = () => void reportFailure(() => runCommands(takeBackTokens(commands)))
      tellOutcome(outcome, done, { undo, next })
    })
  return {
    hide(tokens: readonly MapToken[], isHidden: boolean) {
      // Counts characters only while hiding: a character and a creature hidden together tell of 1
      // character, and showing both again gives 0 and stays quiet.
      const played = isHidden ? tokens.filter(({ kind }) => kind === 'character').length : 0
      const done = `${countOf(played, 'character is', 'characters are')} hidden, also from whoever plays them`
      edit(tokens, (token) => ({ ...token, visibility: isHidden ? 'dm' : 'party' }), played > 0 ? done : undefined)
    },
    // Unlocking drops the field altogether instead of storing false, so an unlocked token looks
    // like one that was never locked.
    lock: (tokens: readonly MapToken[], isLocked: boolean) =>
      edit(tokens, ({ locked: _, ...token }) => (isLocked ? { ...token, locked: true } : token)),
    // Does nothing on a map without a grid, as the new size is worked out in squares.
    size: (tokens: readonly MapToken[], sizeClass: TokenSizeClass) =>
      grid &&
      edit(
        tokens,
        (token) => resizeToken(token, { sizeClass }, grid, mapTabletopSettings(map).walls),
        `${countOf(tokens.length, 'token is', 'tokens are')} ${tokenSizeLabels[sizeClass]} now`,
      ),
    send(tokens: readonly MapToken[], target: MapRecord) {
      const commands = sendTokensCommands(table, map, target, tokens)
      if (commands.length === 0) return void toast.error(`There is no room on ${target.name}.`)
      const sent = commands.flatMap(({ place }) => place).length
      // Not all may fit. If 3 of 5 tokens find a place, the toast says that 3 were sent and there
      // is no room for 2 more; if none does, only the error above appears.
      const staying = tokens.length - sent
      const rest = staying > 0 ? `; there is no room for ${staying} more` : ''
      const done = `${countOf(sent, 'token')} sent to ${target.name}${rest}${fogOver(target, commands)}`
      // A pack that waits for the party needs nobody to see it.
      const isPlayed = tokens.some(({ kind, visibility }) => kind === 'character' && visibility === 'party')
      return place(commands, done, isPlayed ? wayToPlayers(target) : undefined)
    },
    joinFight: (tokens: readonly MapToken[]) => addTokensToInitiative(map, encounterId, tokens),
    leaveFight: (tokens: readonly MapToken[]) => removeTokensFromCombat(encounterId, tokens),
    async remove(tokens: readonly MapToken[]) {
      const [only, ...others] = tokens
      // Without a grid or without tokens nothing happens, and no question is asked.
      if (!grid || !only) return
      const isOne = others.length === 0
      const isSure = await askConfirm({
        tone: 'danger',
        copy: null,
        title: isOne ? `Remove ${only.label}?` : `Remove ${countOf(tokens.length, 'token')}?`,
        body: isOne
          ? 'The token leaves this map. The character, creature or record it shows is kept.'
          : 'The tokens leave this map. The characters, creatures and records they show are kept.',
        confirmLabel: isOne ? 'Remove token' : 'Remove tokens',
      })
      if (!isSure) return
      place(
        removeTokens([{ mapId: map.id, grid, tokens }]),
        `${isOne ? only.label : countOf(tokens.length, 'token')} removed`,
      )
    },
    /** The party goes to another map in one step, and the DM looks on from there. */
    async moveParty(target: MapRecord, options: PartyMoveOptions) {
      const commands = partyMoveCommands(table, map, target, options, randomId)
      const arrive = () => selectMap(target.id, mapEntryView(map, target))
      const kept = keptPlace(table, target, options.groupId)
      // With nothing to change there is nothing to confirm or undo: the DM just goes to look at
      // the other map, and hears what was kept, if anything.
      if (commands.length === 0) {
        arrive()
        if (kept) toast(kept)
        return
      }
      // Fits the name into the middle of a sentence: "The Scouts" becomes "the Scouts". The
      // pattern needs the space, so "Theo" keeps its capital.
      const name = groupBadge(table, options.groupId).name.replace(/^The /, 'the ')
      const isSure = await askConfirm({
        title: `Move ${name} to ${target.name}?`,
        body: [partyMoveSummary(table, map, target, commands, options.groupId), kept].filter(Boolean).join('. '),
        confirmLabel: 'Move party',
      })
      if (!isSure) return
      try {
        const outcome = await runBatch(randomId(), commands)
        // Whatever is told before goes with the map that is left.
        arrive()
        const goBack = async () => {
          // The old map is selected only once the batch has gone through. If it fails, the DM
          // stays on the new map and reads why.
          await runBatch(randomId(), partyMoveBack(table, commands, randomId))
          selectMap(map.id)
        }
        const undo = () => void reportFailure(goBack, 'The party could not be moved back. Nothing changed.')
        // The menu leaves groupId undefined when there is no choice of who moves; the main group
        // is named then.
        const who = travellersName(table, [options.groupId ?? mainGroupId])
        const placed = commands.filter((command) => command.kind === 'map-tokens-place')
        // Built only when it is called, from the newest snapshot: the table held here dates from
        // before the move and is merely the fallback.
        const follow = async () => runCommand(playersFollow(getSnapshot().table ?? table, map, target, randomId))
        const shared = options.follow ? follow : undefined
        // Only one next step fits the toast. Bringing the rest of the party along comes first, and
        // the way to the players takes its place when there is nothing to bring.
        const next = bringPartyAlong(target.id, true, shared) ?? wayToPlayers(target, shared)
        tellOutcome(outcome, `${who} moved to ${target.name}${fogOver(target, placed)}`, { undo, next })
      } catch (error) {
        toast.error(failureText(error, 'The party could not be moved. Nothing changed.'))
      }
    },
  }
}

/**
 * Derived from what is returned above, so a new action joins the type by itself.
 */
export type TokenActions = ReturnType<typeof tokenActionsOn>
