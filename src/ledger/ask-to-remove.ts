import { randomId } from '#contract/cryptography.ts'
import { joinNames } from '#model/base/text.ts'
import { type Named, whatGoes } from '#model/rules/journal/what-goes.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { readPreferences } from '#platform/preferences/preferences-store.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import type { CampaignEdit } from '#storage/rules/apply-edit.ts'
import { wholeCampaignActions } from './actions/whole-campaign.ts'
import { type Engine, loadEngine } from './engine.ts'
import { reportFailure } from './run.ts'
import { getWholeTable } from './snapshot.ts'

interface Removal {
  title: string
  named: Named
  /** What is lost besides, though the campaign's lists don't count it. */
  also?: readonly string[]
  /** Follows the list of what goes along. */
  body?: string
  confirmLabel?: string
  /** Something of worth goes that nothing lists. */
  alwaysAsks?: boolean
}

const dm = { id: 'local', name: 'DM', role: 'dm', purseIds: [] } as const

/**
 * Asks before something of the open campaign goes for good. The change is tried beforehand: so the question names whatever
 * it takes along, and what would be refused needs none. Where nothing else goes, only those are asked who want to be.
 */
export async function askToRemove(
  change: DeviceCommand | ((engine: Engine) => CampaignEdit),
  { title, named, also = [], body, confirmLabel = 'Remove', alwaysAsks = false }: Removal,
): Promise<boolean> {
  let agreed: string | false | undefined
  for (;;) {
    let goes: string[] = []
    const isPossible = await reportFailure(async () => {
      const [engine, table] = [await loadEngine(), getWholeTable()]
      if (!table) return
      const after =
        typeof change === 'function'
          ? engine.applyEdit(table, dm, change(engine)).table
          : engine.applyCommand(table, dm, { id: randomId(), ...change })
      goes = [...also, ...whatGoes(table, after, named)]
    })
    if (!isPossible) return false
    if (goes.length === 0 && !alwaysAsks && !readPreferences().confirmRemoves) return true
    const loss = goneText(goes)
    if (loss === agreed) return true
    // Somebody may have given them more while the question stood there.
    const changed = agreed !== undefined && 'This changed while you were asked.'
    const isSure = await askConfirm({
      title,
      body: [changed, loss, body].filter(Boolean).join('\n\n'),
      tone: 'danger',
      confirmLabel,
      copy: wholeCampaignActions.download,
    })
    if (!isSure) return false
    agreed = loss
  }
}

export const goneText = (goes: readonly string[]) => goes.length > 0 && `Gone for good: ${joinNames(goes)}.`
