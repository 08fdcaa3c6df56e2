/*
 * Times `applyCommand` on a large campaign as soon as the module loads. Each case changes a copy
 * of events, map tokens or ledger entries, has `diffToPatch` turn the difference into a patch, and
 * prints the number of changes and the milliseconds taken.
 */
import { applyCommand } from '/work/main/src/model/engine/apply-command.ts'
import { diffToPatch } from '/work/main/src/model/rules/patch/diff-to-patch.ts'
import { campaign, dm, purse } from '/work/main/src/model/testing/campaign.ts'
import { largeCampaign } from '/work/main/src/model/testing/large-campaign.ts'
const big = largeCampaign()
function go(name: string, before: any, after: any) {
  const { kind, changes } = diffToPatch(before, after)
  // Longer patches are cut to their first 10000 changes. The clock starts after this, so making
  // the patch isn't counted.
  const used = changes.slice(0, 10000)
  const at = performance.now()
  // A failure is printed and the run goes on; its time then covers only the work up to the error.
  try { applyCommand(before, dm, { id: 'p', kind, changes: used }) } catch (e) { console.log(String(e).slice(0,200)) }
  console.log(name, used.length, Math.round(performance.now() - at), 'ms')
}
const ev = (s: string) => big.journal.events.map((e) => ({ ...e, summary: e.summary + s }))
for (const n of [500, 1000, 2000]) go('events', big, { ...big, journal: { ...big.journal, events: ev('!').map((e, i) => i < n ? e : big.journal.events[i]) } })
const w = big.journal.world!
for (const n of [5, 10]) go('tokens', big, { ...big, journal: { ...big.journal, world: { ...w, maps: w.maps.map((m, i) => i < n ? { ...m, tokens: m.tokens!.map((t) => ({ ...t, label: t.label + 'x' })) } : m) } } })
go('ledger', big, { ...big, ledger: big.ledger.map((l, i) => i < 10000 ? { ...l, summary: l.summary + 'x' } : l) })
