/*
 * Leads a hire from a chosen role through a draft to a contract that is sent as a command. The
 * draft lives with the caller: choosing and changing hand a new one to hold, and the open hire is
 * derived from it again on each render.
 */
import { useCommandId } from '#ledger/use-command-id.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { canonicalJson } from '#model/base/canonical-json.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { ServiceProvider } from '#model/records/places/service-provider.ts'
import type { CommandForm } from '#shell/use-command-form.ts'
import { hireContract, type HireDraft, newHireDraft, type OpenHire, workplaces } from './hire.ts'

interface HireProps {
  table: CampaignTable
  npc: string
  provider: ServiceProvider | undefined
  payerId: string | undefined
  draft: HireDraft | undefined
  /** Takes a contract in hand, or lays it aside. */
  hold: (draft?: HireDraft) => void
  form: CommandForm
  told: (id: string) => void
}

/** Somebody who finds people for the party's properties. */
export function useHire({ table, npc, provider, payerId, draft, hold, form, told }: HireProps) {
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  const { commandId: id, renew } = useCommandId(canonicalJson([provider?.id, draft]))
  const roleOf = (key?: string) => provider?.link?.roles?.find((role) => role.key === key)
  const role = roleOf(draft?.roleKey)
  // A draft alone isn't enough: if its role is no longer among the provider's roles, or nobody
  // pays, nothing is open and propose does nothing.
  const open: OpenHire | undefined =
    draft && role && payerId
      ? {
          role,
          draft,
          places: workplaces(table, payerId, seat),
          isDm,
          change: (changes) => hold({ ...draft, ...changes }),
        }
      : undefined
  return {
    open,
    isDm,
    choose: (roleKey: string): void => {
      const chosen = roleOf(roleKey)
      if (chosen && payerId) hold(newHireDraft(table, chosen, workplaces(table, payerId, seat)))
    },
    propose: async (): Promise<void> => {
      if (!provider || !open) return
      const staff = hireContract({ id, table, provider, npc, ...open })
      await form.send(
        () => ({ kind: 'estate-staff', id, before: null, staff }),
        () => {
          // The id was read at render, so told still gets the one that was sent, even after renew.
          // The draft is laid aside last.
          renew()
          told(id)
          hold()
        },
      )
    },
  }
}
