/** The element in which the dice roll. */
export const diceBoxId = 'coinreckoner-dice-box'
