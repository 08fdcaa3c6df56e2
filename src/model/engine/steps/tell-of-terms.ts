/*
 * Compares the table before and after a command of the DM and writes news for the players it
 * concerns. Four collectors return tuples of a purse, a text, one line and sometimes a subject,
 * and tellOfTerms writes them all into one draft. Ships go their own way, because their news is
 * addressed by property and owner. The comparisons here look at records instead of kinds of
 * commands, so another command that changes the same records is covered as well.
 */
import { createDraft, finishDraft } from '../../base/draft.ts'
import { findById } from '../../base/index-of-id.ts'
import { listChange } from '../../base/list-change.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import { piecesText, periodText } from '../../base/text.ts'
import { CommandContext } from '../../commands/command-context.ts'
import type { CommandRun } from '../../commands/command-run.ts'
import { writeNews, writePropertyNews } from '../../commands/write-news.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import type { FinanceLoan } from '../../records/finance/finance-loan.ts'
import { parseFinance } from '../../records/finance/finance-state.ts'
import type { FinanceRule } from '../../records/finance/finance-rule.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import type { Holding } from '../../records/items/holding.ts'
import { locationLabel } from '../../records/places/location-chain.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { campaignMinute } from '../../rules/finance/campaign-minute.ts'
import { isOpenRecord } from '../../rules/estates/list-room.ts'
import { canAccessPropertyStorage } from '../../rules/estates/storage-access.ts'
import { toldName } from '../../rules/items/told-holding.ts'
import { isNpcVisible } from '../../rules/npcs/npc-presence.ts'
import { doneForThem, nameIn, type Told } from './done-for-them.ts'

const minuteOf = ({ journal }: CampaignTable) => campaignMinute(parseFinance(journal.finance))

/**
 * Whoever pays or gets something regularly, or keeps goods at a property, hears when the DM changes that, by whatever
 * command, and whoever the DM acts for, of what it cost or brought. Time that passes tells of itself.
 */
export function tellOfTerms(after: CampaignTable, run: CommandRun): CampaignTable {
  const { before, actor, command } = run
  // What was changed by hand elsewhere was told there.
  if (actor.role !== 'dm' || command.kind === 'patch' || minuteOf(after) !== minuteOf(before)) return after
  const told = [
    ...changedTerms(before, after),
    ...closedDoors(before, after),
    ...lentPeople(before, after),
    ...doneForThem(after, run),
  ]
  const ships = changedShips(before, after)
  if (told.length === 0 && ships.length === 0) return after
  const draft = createDraft(after) as TableDraft
  // The context takes the finished table as its start, so the news is added to what the command
  // did.
  const context = new CommandContext({ ...run, before: after }, draft)
  // Without a subject, news counts as being about money. Each tuple has one line; putting lines
  // with the same text together is left to writeNews.
  for (const [purseId, text, line, about] of told)
    writeNews(context, purseId, { text, lines: [line], ...(about ?? { money: true }) })
  for (const { ship, lines } of ships)
    writePropertyNews(
      context,
      { propertyId: ship.id, ownerIds: [ship.purseId] },
      { text: `The DM changed ${ship.name}`, lines },
    )
  return finishDraft(draft) as CampaignTable
}

function changedTerms(before: CampaignTable, after: CampaignTable): Told[] {
  const [was, now] = [before.journal.finance, after.journal.finance]
  const rules = changesOf(was?.rules, now?.rules).flatMap(([stored, rule]) => {
    // Terms of another purse are not this one's old terms: a rule that changes hands reads as new
    // to whoever has it now. That also lets a wage pass the next check when it moves to another
    // purse.
    const known = stored?.purseId === rule.purseId ? scheduleText(stored) : undefined
    // Whoever begins to work there is told of by name.
    if (rule.estateOperation === 'wage' && !known && (!stored || stored.purseId === rule.purseId)) return []
    return changeLines(rule, [rule.purseId], known, scheduleText(rule))
  })
  // The pairs above come from the new list and can't show what is missing there, so deleted rules
  // are looked up by id from the old one.
  const ended = (was?.rules ?? [])
    .filter(({ id }) => now?.rules !== was?.rules && !findById(now?.rules ?? [], id))
    .flatMap((rule) => changeLines(rule, [rule.purseId], scheduleText(rule), undefined))
  // Both sides of a loan get the same line.
  const loans = changesOf(was?.loans, now?.loans).flatMap(([stored, loan]) =>
    changeLines(loan, [loan.purseId, loan.lenderId], stored && loanText(stored), loanText(loan)),
  )
  return [...rules, ...ended, ...loans].map(([purseId, line]) => [
    purseId,
    `The DM changed what ${nameIn(after, purseId)} regularly pays or gets`,
    line,
  ])
}

function changesOf<T extends { id: string }>(before: readonly T[] = [], after: readonly T[] = []) {
  // Added records are new or changed ones; the first of a pair is undefined if the record is new.
  return listChange(before, after).added.map((record) => [findById(before, record.id), record] as const)
}

function changeLines(
  { name }: { name: string },
  purseIds: readonly string[],
  was: string | undefined,
  now: string | undefined,
): [purseId: string, line: string][] {
  // This also catches a rule that was edited while inactive, as neither side has a text then.
  if (was === now) return []
  // The texts differ, so if there is none now, there was one before. A tax raised from 30 to 90
  // copper reads "Tax: −9 sp every 30 days, until now −3 sp every 30 days".
  const line = now ? `${name}: ${now}${was ? `, until now ${was}` : ''}` : `${name}: no longer ${was}`
  return purseIds.map((purseId) => [purseId, line])
}

function scheduleText({ active, kind, copper, periodDays }: FinanceRule): string | undefined {
  // An inactive rule has no text, so switching it off reads like its end.
  return active ? `${kind === 'income' ? '+' : '−'}${formatCopper(copper)} every ${periodText(periodDays)}` : undefined
}

function loanText({ rateBps, payment, periodDays }: FinanceLoan): string | undefined {
  // Hundredths of a percent become percent, 250 giving 2.5%. A part that is 0 turns into false and
  // is filtered out.
  const parts = [
    rateBps > 0 && `${rateBps / 100}% interest`,
    payment > 0 && `an installment of ${formatCopper(payment)}`,
  ]
  const terms = parts.filter(Boolean).join(' and ')
  return terms ? `${terms} every ${periodText(periodDays)}` : undefined
}

/** A ship that was hit, moved or costs more by now. What became of a voyage tells of itself. */
function changedShips(before: CampaignTable, after: CampaignTable): { ship: Holding; lines: string[] }[] {
  const [was, now] = [readFleet(before.journal.fleet).vessels, readFleet(after.journal.fleet).vessels]
  const moved = listChange(before.holdings, after.holdings).added.filter(({ kind }) => kind === 'property')
  // Hit points and costs are in the vessel, the location is in the holding. A ship where both
  // changed must still come up only once.
  const ids = new Set([...listChange(was, now).added.map(({ propertyId }) => propertyId), ...moved.map(({ id }) => id)])
  return [...ids].flatMap((shipId) => {
    const [old, vessel] = [was, now].map((vessels) => vessels.find(({ propertyId }) => propertyId === shipId))
    const [stored, ship] = [before, after].map(({ holdings }) => findById(holdings, shipId))
    // A ship that is new or gone has nothing to be compared with.
    if (!old || !vessel || !stored || !ship) return []
    // Only a ship that sails neither before nor after counts as moved by the DM.
    const isMoved = old.mode !== 'sailing' && vessel.mode !== 'sailing' && stored.locationId !== ship.locationId
    const costs = ([name, rate]: readonly [string, 'sailingCopper' | 'dockedCopper' | 'storedCopper']) =>
      old[rate] === vessel[rate]
        ? []
        : `A day ${name} costs ${formatCopper(vessel[rate])}, until now ${formatCopper(old[rate])}`
    const lines = [
      ...(isMoved ? [`Now at ${locationLabel(readMarket(after.journal.market), ship.locationId)}`] : []),
      ...vessel.stats.components.flatMap(({ id, name, hp, maxHp }) => {
        // A part that wasn't there before has no old hit points to name.
        const part = findById(old.stats.components, id)
        return part && part.hp !== hp ? `${name}: ${hp} of ${maxHp} HP, until now ${part.hp}` : []
      }),
      ...(
        [
          ['at sea', 'sailingCopper'],
          ['in port', 'dockedCopper'],
          ['laid up', 'storedCopper'],
        ] as const
      ).flatMap(costs),
    ]
    return lines.length > 0 ? { ship, lines } : []
  })
}

/** Players hear whom of the world's people they speak for by now, and for whom no longer. */
function lentPeople(before: CampaignTable, after: CampaignTable): Told[] {
  return changesOf(before.journal.world?.npcs, after.journal.world?.npcs).flatMap(([stored, npc]) => {
    const { id: npcId, name, controllerPurseId: to } = npc
    // A new NPC counts as one that nobody spoke for, so it is news only if somebody does now.
    const from = stored?.controllerPurseId ?? null
    // This asks the table after the command, so that no line names an NPC whom players can't see.
    if (from === to || !isNpcVisible(npc, after)) return []
    const tell = (purseId: string | null, line: string): Told[] =>
      purseId === null ? [] : [[purseId, `The DM changed who speaks for ${name}`, line, { npcId }]]
    // If Mira goes from Ana to Ben, Ana gets the first line and Ben the second; null stands for
    // nobody and gets none.
    return [...tell(from, 'You no longer do'), ...tell(to, 'You do from now on')]
  })
}

/** Whom a property doesn't let in any more can't get their goods out, leave work or go ashore there: only the DM can. */
function closedDoors(before: CampaignTable, after: CampaignTable): Told[] {
  const [was, now] = [before, after].map(({ journal }) => readPropertyOperations(journal.propertyOperations))
  if (!was || !now) return []
  // Access can depend on the site or on the property itself, such as on its owner, so a change in
  // either list counts.
  const changed = new Set([
    ...listChange(was.sites, now.sites).added.map(({ propertyId }) => propertyId),
    ...listChange(before.holdings, after.holdings).added.flatMap(({ id, kind }) => (kind === 'property' ? id : [])),
  ])
  if (changed.size === 0) return []
  const tell = (propertyId: string, purseId: string, line: string): Told[] => {
    // The seat has just this one purse: what the same player may do with another doesn't open the
    // door here.
    const seat = { role: 'player', purseIds: [purseId] } as const
    // It has to be open before and shut after this command, so later commands don't tell of it
    // again.
    const isShut =
      changed.has(propertyId) &&
      canAccessPropertyStorage(before, was, propertyId, seat) &&
      !canAccessPropertyStorage(after, now, propertyId, seat)
    const place = findById(after.holdings, propertyId)?.name ?? 'A property'
    return isShut ? [[purseId, `${place} is closed to you now`, line, { propertyId }]] : []
  }
  return [
    ...after.holdings.flatMap(({ custody, purseId, quantity, ...lot }) => {
      if (!custody) return []
      const goods = piecesText(quantity, toldName(lot))
      return tell(custody.propertyId, purseId, `Still yours there: ${goods}. The DM can get it out.`)
    }),
    ...now.jobs.flatMap(({ propertyId, name, status, assignments }) => {
      // A closed job holds nobody any more, so its workers are passed over.
      const workers = isOpenRecord('jobs', { status }) ? assignments : []
      return workers.flatMap(({ purseId }) =>
        tell(propertyId, purseId, `${nameIn(after, purseId)} still works there: ${name}. The DM can end it.`),
      )
    }),
    ...readFleet(after.journal.fleet).aboard.flatMap(({ propertyId, purseId }) =>
      tell(propertyId, purseId, `${nameIn(after, purseId)} is still aboard. The DM can bring them ashore.`),
    ),
  ]
}
