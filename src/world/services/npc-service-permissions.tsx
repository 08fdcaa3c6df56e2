/*
 * Renders the switches for the kinds of service an NPC may provide, once as a form that saves the
 * NPC and once as a plain fieldset that hands the choice to its caller. Both send a tick through
 * toggledKind, which rebuilds the list in the fixed order of serviceProviderKinds. The form edits
 * a draft over the stored services and gives that draft mergeKinds, so that ticks made here can be
 * joined with a list that changed meanwhile.
 */
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Npc } from '#model/records/npcs/npc.ts'
import {
  isLinkProviderKind,
  type ServiceProviderKind,
  serviceProviderKinds,
} from '#model/records/places/service-kinds.ts'
import { readServices } from '#model/records/places/services-state.ts'
import { serviceKindLabels, serviceProviderLabel } from '#model/rules/services/service-labels.ts'
import { approvedOffers } from '#model/rules/services/service-offers.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import './services.css'

type Kinds = readonly ServiceProviderKind[]

/** The kinds with one more or one less, in the order that every list has. */
export function toggledKind(kinds: Kinds, kind: ServiceProviderKind, isOn: boolean): ServiceProviderKind[] {
  // Filtering the full list, instead of adding to `kinds` or cutting from it, makes repeated calls
  // harmless: a kind that is switched on twice appears once. `kinds` itself stays unaltered.
  return serviceProviderKinds.filter((each) => (each === kind ? isOn : kinds.includes(each)))
}

const hints: Partial<Record<ServiceProviderKind, string>> = {
  trainer: 'Paid lessons, charged per approved session.',
  stable: 'Stabling by the night and coach routes.',
  courier: 'Letters to NPCs, priced per mile.',
  sage: 'Identify a carried item; you write the answer.',
  fence: "Opens a black-market shop's Sell tab.",
  bank: 'Opens a loan request naming this bank.',
  hire: 'Proposes a property staff contract.',
}

/**
 * One shared array serves as the default, so an NPC without services gets the same reference at
 * each render and not a fresh empty list.
 */
const none: Kinds = []

interface Offered {
  services: Kinds
}

/** Kinds that weren't switched here follow the stored ones. */
function mergeKinds(base: Offered, mine: Offered, theirs: Offered): Offered {
  const isOn = (kind: ServiceProviderKind) => {
    // A kind is switched when its presence differs between base and mine. Say base has bank, mine
    // has bank and sage, and theirs is empty: sage was switched on here and stays, bank was left
    // alone and goes as in theirs, so the result is sage alone.
    const isSwitched = mine.services.includes(kind) !== base.services.includes(kind)
    return (isSwitched ? mine : theirs).services.includes(kind)
  }
  return { services: serviceProviderKinds.filter(isOn) }
}

/** Which services the DM lets somebody provide, beside where they do. */
export function NpcServicePermissions({ npc, table }: { npc: Npc; table: CampaignTable }) {
  const { id, name, services = none } = npc
  // The key holds the NPC's id, which keeps the half-made choices for one NPC apart from those for
  // another.
  const edit = useDraft<Offered>({
    form: `npc-services/${id}`,
    subject: 'service permissions',
    stored: { services },
    merge: mergeKinds,
  })
  const kinds = edit.draft.services
  // The search goes by NPC and not by shop, so somebody who works at several shops has all their
  // providers listed here.
  const providers = readServices(table.journal.services).providers.filter(({ npcId }) => npcId === id)
  // Somebody with a provider but no permitted kind still gets the form, since that is where the
  // kind is switched on. The return has to stand below useDraft, because hooks must run in the
  // same order at every render.
  if (providers.length === 0 && services.length === 0) return null
  return (
    <WorldActionForm
      label={`Save ${name} service permissions`}
      variant={edit.isDirty ? 'primary' : 'secondary'}
      edit={edit}
      submit={() => ({ kind: 'npc-save', before: npc, npc: { ...npc, services: [...kinds] } })}
    >
      <p className="small hint">
        Services this NPC provides. Turning a kind off locks it in conversation; orders and history are kept.
      </p>
      <div className="service-kinds">
        {serviceProviderKinds.map((kind) => {
          const run = providers.filter((provider) => provider.kind === kind)
          // A kind that is no link gives false, and one without a hint gives undefined. Both are
          // dropped before joining, or the word "false" would show up in the hint.
          const text = [isLinkProviderKind(kind) && 'Link only, no new money path.', hints[kind]].filter(Boolean)
          return (
            <div key={kind}>
              <CheckboxRow
                label={`${serviceKindLabels[kind]} · ${name}`}
                hint={text.join(' ')}
                checked={kinds.includes(kind)}
                onChange={(isOn) => edit.change({ services: toggledKind(kinds, kind, isOn) })}
              />
              {run.map((provider) => (
                <p key={provider.id} className="small hint ml-9">
                  {serviceProviderLabel(provider)} at{' '}
                  <TextLink href={`/shop/${encodeURIComponent(provider.shopId)}#services`}>
                    {findById(table.shops, provider.shopId)?.name ?? 'its shop'}
                  </TextLink>{' '}
                  ({approvedOffers(provider).length} approved)
                </p>
              ))}
            </div>
          )
        })}
      </div>
    </WorldActionForm>
  )
}

interface OfferedServicesProps {
  /**
   * Undefined may be passed outright, so a caller can hand over an optional field as it is; the
   * empty default then stands in.
   */
  services: Kinds | undefined
  /**
   * Receives the whole new list, not the one kind that was switched. Nothing is saved from here.
   */
  onChange: (services: ServiceProviderKind[]) => void
}

/** The same choice, among all else that the DM says of somebody. */
export function OfferedServices({ services = none, onChange }: OfferedServicesProps) {
  return (
    <fieldset className="service-wide">
      <legend className="label">Other services</legend>
      <div className="service-kinds">
        {serviceProviderKinds.map((kind) => (
          <CheckboxRow
            key={kind}
            label={`Offers ${serviceKindLabels[kind].toLowerCase()} services`}
            hint={hints[kind]}
            checked={services.includes(kind)}
            onChange={(isOn) => onChange(toggledKind(services, kind, isOn))}
          />
        ))}
      </div>
      <p className="small hint">
        Set up the offers on the shop page where this NPC works (Services · Add a service provider).
      </p>
    </fieldset>
  )
}
