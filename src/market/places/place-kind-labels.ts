/**
 * Gives the display text for five kinds of place.
 */
export const placeKindLabels = { region: 'Region', city: 'City', town: 'Town', area: 'Area', shop: 'Shop' } as const
