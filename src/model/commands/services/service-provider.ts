/*
 * Adds, replaces or removes what an NPC offers, depending on which of the stored and the sent
 * provider exist. The stored provider is returned for comparison with the one the DM had in view,
 * so an edit made from old settings is refused. Open orders block a removal but not a change.
 */
import { findById } from '../../base/index-of-id.ts'
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { withReplaced } from '../../base/with-replaced.ts'
import { id } from '../../records/fields.ts'
import { isOpenOrder } from '../../records/places/service-order.ts'
import { serviceProviderSchema } from '../../records/places/service-provider.ts'
import { readServices } from '../../records/places/services-state.ts'
import { defineCommand } from '../define-command.ts'
import { draftServices, onlyDm, writeServiceEvent } from './services.ts'

/** The DM gives an NPC something to offer, changes it or takes it away. */
export const serviceProvider = defineCommand({
  kind: 'service-provider',
  onlyDm,
  schema: z.strictObject({
    providerId: id,
    before: serviceProviderSchema.nullable(),
    provider: serviceProviderSchema.nullable(),
  }),
  describe: ({ provider, before }) => `Services of ${(provider ?? before)?.name ?? 'a provider'}`,
  terms: 'This service changed. Review the current settings.',
  saves: 'provider',
  run(context, { providerId, provider }) {
    const services = draftServices(context)
    const { providers, orders } = readServices(context.before.journal.services)
    const stored = findById(providers, providerId)
    // The record's own id must match the one addressed, or an edit could store it under another
    // identity.
    must(!provider || provider.id === providerId, 'A provider keeps its identity.')
    // Only a `null` provider, which means removal, has to pass the check for open orders.
    must(
      provider || !orders.some((order) => order.providerId === providerId && isOpenOrder(order)),
      'Resolve open orders before removing this service.',
    )
    services.providers = withReplaced(providers, stored, provider)
    // No provider sent means removed; one sent means updated if it was stored before, and added if
    // not.
    const done = !provider ? 'removed' : stored ? 'updated' : 'added'
    writeServiceEvent(context, `Service ${done}: ${(provider ?? stored)?.name ?? providerId}.`, { dmOnly: true })
    return stored
  },
})
