import { derivedId } from '../base/derived-id.ts'
import { findById } from '../base/index-of-id.ts'
import { coinsToCopper, maxCopper } from '../base/money/coins.ts'
import { formatCopper } from '../base/money/money-text.ts'
import { coinsAfter } from '../base/money/pay-coins.ts'
import { must, refuse } from '../base/refusal.ts'
import { cutText } from '../base/text.ts'
import { type Actor, ownsPurse } from '../records/actor.ts'
import type { CampaignTable, DraftLists, FrozenLists, TableDraft, TableRecords } from '../records/campaign-table.ts'
import type { Purse } from '../records/characters/purse.ts'
import type { Holding } from '../records/items/holding.ts'
import type { ActivityEvent } from '../records/journal/activity-event.ts'
import type { LedgerLine } from '../records/ledger/ledger-line.ts'
import type { ChatNote } from '../records/notes/chat-note.ts'
import { daysAwaitDm, hasPendingDowntime } from '../rules/finance/pending-downtime.ts'
import { isNpcCharacter } from '../rules/party/character-placement.ts'
import { hiddenShopMark } from '../rules/party/hidden-shop-mark.ts'
import { publicName } from '../rules/party/public-name.ts'
import type { SplitOptions } from '../rules/splits/plan-coin-split.ts'
import { isDirectoryVisible, isShown } from '../view/player-view.ts'
import type { ApplyOptions } from './apply-options.ts'
import type { CommandRun } from './command-run.ts'
import { findDraft, indexOfDraft } from './find-draft.ts'
import { writeEvent } from './write-event.ts'

/** What a command's handler works with: the campaign under change, and the checks and writers that all share. */
export class CommandContext {
  readonly run: CommandRun
  /** The campaign as it was. Search here: scanning thousands of records through a draft is slow. */
  readonly before: CampaignTable
  /** The campaign under change. Touch only the records that change. */
  readonly draft: TableDraft
  readonly actor: Actor
  readonly options: ApplyOptions
  readonly now: number
  readonly arrivedAt: number

  constructor(run: CommandRun, draft: TableDraft) {
    this.run = run
    this.draft = draft
    this.before = run.before
    this.actor = run.actor
    this.options = run.options
    this.now = run.now
    this.arrivedAt = run.arrivedAt
  }

  /** The record under change with this id, found by way of the frozen table. */
  find<K extends StoreById>(store: K, id: string): TableRecords[K] | undefined {
    const lists: DraftLists = this.draft
    const listsBefore: FrozenLists = this.before
    return findDraft<TableRecords[K]>(lists[store], listsBefore[store], id)
  }

  assertDm(sentence = 'Only the DM can perform this action.'): void {
    must(this.actor.role === 'dm', sentence)
  }

  /** Prepared days build on what is to change here. `forDm` says what to do about them. */
  assertNoDaysPrepared(forDm: string): void {
    must(!hasPendingDowntime(this.before), this.actor.role === 'dm' ? forDm : daysAwaitDm)
  }

  /**
   * The goods under change with this id, if the actor sees them. What is hidden from players answers as what isn't there:
   * whoever tries ids learns nothing.
   */
  shownHolding(id: string): Holding | undefined {
    const holding = this.find('holdings', id)
    if (!holding || this.owns(holding.purseId)) return holding
    return isShown(this.before, this.actor, 'holdings', id) ? holding : undefined
  }

  /** The same for a purse, as it was. */
  shownPurse(id: string): Purse | undefined {
    const isKnown = isDirectoryVisible(this.before, this.actor, id, this.options.preview)
    return isKnown ? findById(this.before.purses, id) : undefined
  }

  /** Whether the actor may spend from a purse. */
  owns(purseId: string): boolean {
    return ownsPurse(this.actor, purseId)
  }

  /** The purse a player may spend from, or a refusal. */
  ownPurse(purseId: string): Purse {
    const gone = 'This character or fund isn’t in the campaign any more. Ask the DM.'
    if (!this.owns(purseId))
      refuse(this.shownPurse(purseId) ? 'You do not have permission to spend from this account.' : gone)
    // Alone, it would sound to players like the account that they sign in with.
    const told = `Account no longer exists.${this.actor.role === 'player' ? ` ${gone}` : ''}`
    return this.find('purses', purseId) ?? refuse(told)
  }

  /** Pays from a purse (a negative amount) or into it. */
  changeCoins(purseId: string, copper: number): void {
    const purse = this.find('purses', purseId) ?? refuse('Account no longer exists.')
    const held = coinsToCopper(purse.coins)
    const sentence =
      held + copper < 0
        ? `Insufficient funds: ${purse.name} holds only ${formatCopper(held)}, not ${formatCopper(-copper)}.`
        : `A purse can hold at most ${formatCopper(maxCopper)}.`
    purse.coins = coinsAfter(purse.coins, copper, sentence)
  }

  /**
   * Books a movement of money, as a payment unless the line says otherwise. The command's own line takes its id; a
   * further one takes a suffix.
   */
  writeLedgerLine(
    line: Pick<LedgerLine, 'purseId' | 'summary' | 'copper'> & Partial<LedgerLine>,
    suffix = '',
  ): LedgerLine {
    const written: LedgerLine = {
      id: derivedId(this.run.command.id, suffix),
      at: this.now,
      shopId: null,
      transactionType: 'payment',
      // What takes a line back tells as much as the line did.
      ...(line.reversalOf === undefined && hiddenShopMark(this.before, { shopId: null, ...line })),
      ...this.spentBy(line.purseId),
      ...line,
      // A payment of nothing is no negative nought, which JSON can't tell.
      copper: line.copper || 0,
    }
    this.draft.ledger.push(written)
    return written
  }

  writeEvent(event: Pick<ActivityEvent, 'summary'> & Partial<ActivityEvent>): void {
    writeEvent(this.draft, this.run, event)
  }

  /**
   * Who is known to act with a purse: several players may spend a fund, so each does it as their own character. On a device
   * that several players share, nobody knows which of them it was.
   */
  speakerFor(purseId: string): string {
    const isCharacter = (id: string) => findById(this.before.purses, id)?.kind === 'character'
    if (this.actor.role === 'dm' || isCharacter(purseId)) return purseId
    const [own = purseId, ...others] = this.actor.purseIds.filter(isCharacter)
    return others.length === 0 ? own : purseId
  }

  /** The same by name, for a line of money. Where the DM grants what somebody asked for, that was the one who spends. */
  spentBy(purseId: string, speakerId = this.speakerFor(purseId)): Pick<LedgerLine, 'by'> {
    const speaker = speakerId === purseId ? undefined : findById(this.before.purses, speakerId)
    return speaker ? { by: publicName(this.before, speaker) } : {}
  }

  /** The same for a request, which names only who isn't the purse itself. */
  askerFor(purseId: string): { askedBy?: string } {
    const askedBy = this.speakerFor(purseId)
    return askedBy === purseId ? {} : { askedBy }
  }

  /** Adds a message that tells what happened; a command that writes several tells them apart by a suffix. */
  writeNote(note: Pick<ChatNote, 'to' | 'purseId' | 'text'>, suffix = '-note'): void {
    const id = derivedId(this.run.command.id, suffix)
    // Stored by their ids, two would become one.
    must(!findById(this.before.notes, id), 'That message ID already identifies a different message.')
    this.draft.notes.push({
      ...note,
      purseId: this.speakerFor(note.purseId),
      id,
      at: this.now,
      from: this.actor.role,
      text: cutText(note.text, 500),
    })
  }

  /** Takes a record out of its store. */
  remove(store: StoreById, id: string): void {
    const lists: DraftLists = this.draft
    const index = indexOfDraft(lists[store], this.before[store], id)
    if (index >= 0) lists[store].splice(index, 1)
  }

  /** Whether a purse belongs to a character of the DM's. */
  isNpc(purseId: string): boolean {
    const purse = findById(this.before.purses, purseId)
    return purse !== undefined && isNpcCharacter(this.before, purse)
  }

  /** How splits are planned for this actor; a player's preview works on a copy that lacks records. */
  splitOptions(): Required<SplitOptions> {
    return {
      actor: this.actor.role,
      projected: this.actor.role === 'player' && this.options.preview === true,
      isShown: (purseId) => this.shownPurse(purseId) !== undefined,
    }
  }
}

type StoreById = Exclude<keyof TableRecords, 'sheets'>
