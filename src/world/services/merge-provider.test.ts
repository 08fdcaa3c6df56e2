/*
 * Changes one stored inn on two sides and checks how mergeProvider joins them.
 */
import { expect, test } from 'vitest'
import { serviceOffer, serviceProvider } from '#model/testing/services.ts'
import { mergeProvider } from './merge-provider.ts'

test('a rumour that is bought, and an offer that is changed elsewhere, join what is half written', () => {
  const rumour = { id: 'r', teaser: 'Psst.', text: 'A ghost ship.', priceCopper: 5, once: 'party', buyers: [] } as const
  const [bed, bath] = [serviceOffer({ key: 'bed' }), serviceOffer({ key: 'bath' })]
  const stored = serviceProvider('inn', { offers: [bed, bath], rumours: [{ ...rumour, buyers: [] }] })
  const mine = {
    ...stored,
    name: 'The Gull',
    offers: [{ ...bed, priceCopper: 70 }, bath, serviceOffer({ key: 'new' })],
    rumours: [{ ...rumour, teaser: 'Listen.', buyers: [] }],
  }
  // The bath's price and the buyer change only here, while the bed's price, the teaser and the new
  // offer change only in `mine`, so no value is contested.
  const theirs = { ...stored, offers: [bed, { ...bath, priceCopper: 9 }], rumours: [{ ...rumour, buyers: ['ana'] }] }
  // The array order counts for toEqual, so the bath takes 9 in its own place and the new offer
  // stays last.
  expect(mergeProvider(stored, mine, theirs)).toEqual({
    ...mine,
    offers: [{ ...bed, priceCopper: 70 }, { ...bath, priceCopper: 9 }, serviceOffer({ key: 'new' })],
    rumours: [{ ...rumour, teaser: 'Listen.', buyers: ['ana'] }],
  })
})
