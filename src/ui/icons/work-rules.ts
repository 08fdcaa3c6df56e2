import { iconRules } from './icon-rules.ts'

/** What the name of a project tells about the emblem of what is built. */
export const workRules = iconRules(`
barn: barn, byre, cowshed, farm, homestead, granary, storehouse
water-mill: water mill, watermill, mill, sawmill, overshot wheel, water wheel, weir
windmill: windmill
family-house: house, home, townhouse, manor, boarding house, apartments, roof
wood-cabin: cabin, cottage, lodge, hut, shack
warehouse: warehouse, lockup, storeroom, storage, shelves
strongbox: vault, strongroom, treasury
fruit-tree: orchard, fruit trees
greenhouse: garden, herb garden, greenhouse
wheat: harvest, field, crops
logging: logging camp, fell, felling
gold-mine: mine, quarry, shaft
anvil: forge, smithy
cauldron: apothecary, laboratory, brew, brewery, dye house
shop: shop, trading house, stall, market hall
tavern-sign: tavern, taproom, alehouse
bed: inn, guest room, bedroom, dormitory
stable: stable, stall for horses
harbor-dock: dock, harbour, harbor, quay, shipyard
wooden-pier: pier, jetty, boathouse, landing
sailboat: ship, boat, hull, mast, rigging
bookshelf: library, school, scriptorium, study
church: temple, shrine, chapel, church, infirmary
greek-temple: guildhall, estate office, hall
post-office: post office, courier station
watchtower: watchtower, lookout
stone-tower: tower
castle: keep, castle, barracks, fort, fortress
palisade: palisade, stockade
wooden-fence: fence, paddock, pen
stone-wall: wall, rampart
gate: gate, gatehouse
stone-bridge: bridge
stone-path: road, path, yard
well: well, cistern
furnace: furnace, kiln, oven, smelter
chimney: chimney, hearth
cellar-barrels: cellar, wine cellar
dig-hole: ditch, pond, dig, clear
beehive: beehive, hive, apiary
grapes: vineyard, vines
chicken: coop, chickens
cow: cattle, cows, herd
sheep: sheep, flock
wooden-door: door
stairs: stairs, staircase
`)

/** For work of any kind. */
export const anyWorkIcon = 'hammer-nails.svg'
