/** Each line: a name, its price and, where it has one, its weight in pounds. */
export const weapons = `
Club: 1 sp, 2
Dagger: 2 gp, 1
Greatclub: 2 sp, 10
Handaxe: 5 gp, 2
Javelin: 5 sp, 2
Light Hammer: 2 gp, 2
Mace: 5 gp, 4
Quarterstaff: 2 sp, 4
Sickle: 1 gp, 2
Spear: 1 gp, 3
Light Crossbow: 25 gp, 5
Dart: 5 cp, 0.25
Shortbow: 25 gp, 2
Sling: 1 sp
Battleaxe: 10 gp, 4
Flail: 10 gp, 2
Glaive: 20 gp, 6
Greataxe: 30 gp, 7
Greatsword: 50 gp, 6
Halberd: 20 gp, 6
Lance: 10 gp, 6
Longsword: 15 gp, 3
Maul: 10 gp, 10
Morningstar: 15 gp, 4
Pike: 5 gp, 18
Rapier: 25 gp, 2
Scimitar: 25 gp, 3
Shortsword: 10 gp, 2
Trident: 5 gp, 4
War Pick: 5 gp, 2
Warhammer: 15 gp, 2
Whip: 2 gp, 3
Blowgun: 10 gp, 1
Hand Crossbow: 75 gp, 3
Heavy Crossbow: 50 gp, 18
Longbow: 50 gp, 2`

/**
 * Kept apart from the other weapons because only the 2024 list is read with these lines. A 2014
 * sheet still finds a musket, since the lookup goes on to the other edition when its own has no
 * match, and the result then carries edition 2024. Each line here also yields +1 to +3 forms,
 * which take their price from rarity and only the weight from here: "Musket (+1)" is 40,000 copper
 * and 10 pounds. Moving a line into the common weapons would add it to the 2014 list too, along
 * with a "Vicious Weapon" form of it.
 */
export const firearms = `
Musket: 500 gp, 10
Pistol: 250 gp, 3`

/**
 * Read once for 2014 and then copied for 2024, so a change here reaches both editions. The names
 * matter beyond this list: magic armor takes its weight from the line whose name is the form, or
 * the form plus " Armor". "Adamantine Armor (Half Plate)" thus gets 40 pounds from "Half Plate
 * Armor"; under another name it would weigh 0. Other names such as "plate mail" also hang on the
 * exact spelling. Prices go without a thousands separator, because the line pattern ends a price
 * at the first comma: "1,500 gp" wouldn't match, and the item would be lost without an error.
 */
export const armors = `
Padded Armor: 5 gp, 8
Leather Armor: 10 gp, 10
Studded Leather Armor: 45 gp, 13
Hide Armor: 10 gp, 12
Chain Shirt: 50 gp, 20
Scale Mail: 50 gp, 45
Breastplate: 400 gp, 20
Half Plate Armor: 750 gp, 40
Ring Mail: 30 gp, 40
Chain Mail: 75 gp, 55
Splint Armor: 200 gp, 60
Plate Armor: 1500 gp, 65`

/** What costs and weighs the same in both editions. */
export const gear = `
Shield: 10 gp, 6
Net: 1 gp, 3
Acid (vial): 25 gp, 1
Alchemist's Fire (flask): 50 gp, 1
Antitoxin (vial): 50 gp
Arcane Focus (Crystal): 10 gp, 1
Arcane Focus (Orb): 20 gp, 3
Arcane Focus (Rod): 10 gp, 2
Arcane Focus (Staff): 5 gp, 4
Arcane Focus (Wand): 10 gp, 1
Sprig of Mistletoe: 1 gp
Wooden Staff: 5 gp, 4
Yew Wand: 10 gp, 1
Amulet: 5 gp, 1
Emblem: 5 gp
Reliquary: 5 gp, 2
Backpack: 2 gp, 5
Ball Bearings (bag of 1,000): 1 gp, 2
Barrel: 2 gp, 70
Basket: 4 sp, 2
Bedroll: 1 gp, 7
Bell: 1 gp
Blanket: 5 sp, 3
Block and Tackle: 1 gp, 5
Book: 25 gp, 5
Bottle, Glass: 2 gp, 2
Bucket: 5 cp, 2
Caltrops (bag of 20): 1 gp, 2
Candle: 1 cp
Case, Crossbow Bolt: 1 gp, 1
Case, Map or Scroll: 1 gp, 1
Chain (10 feet): 5 gp, 10
Chest: 5 gp, 25
Climber's Kit: 25 gp, 12
Clothes, Fine: 15 gp, 6
Clothes, Traveler's: 2 gp, 4
Component Pouch: 25 gp, 2
Crowbar: 2 gp, 5
Grappling Hook: 2 gp, 4
Healer's Kit: 5 gp, 3
Holy Water (flask): 25 gp, 1
Hunting Trap: 5 gp, 25
Ink (1-ounce bottle): 10 gp
Ink Pen: 2 cp
Ladder (10-foot): 1 sp, 25
Lamp: 5 sp, 1
Lantern, Bullseye: 10 gp, 2
Lantern, Hooded: 5 gp, 2
Lock: 10 gp, 1
Magnifying Glass: 100 gp
Manacles: 2 gp, 6
Mirror, Steel: 5 gp, 0.5
Oil (flask): 1 sp, 1
Paper (one sheet): 2 sp
Parchment (one sheet): 1 sp
Perfume (vial): 5 gp
Poison, Basic (vial): 100 gp
Pole (10-foot): 5 cp, 7
Pot, Iron: 2 gp, 10
Pouch: 5 sp, 1
Quiver: 1 gp, 1
Ram, Portable: 4 gp, 35
Rations (1 day): 5 sp, 2
Sack: 1 cp, 0.5
Shovel: 2 gp, 5
Signal Whistle: 5 cp
Spikes, Iron (10): 1 gp, 5
Spyglass: 1000 gp, 1
Tent, Two-Person: 2 gp, 20
Tinderbox: 5 sp, 1
Torch: 1 cp, 1
Vial: 1 gp
Waterskin: 2 sp, 5
Alchemist's Supplies: 50 gp, 8
Brewer's Supplies: 20 gp, 9
Calligrapher's Supplies: 10 gp, 5
Carpenter's Tools: 8 gp, 6
Cartographer's Tools: 15 gp, 6
Cobbler's Tools: 5 gp, 5
Cook's Utensils: 1 gp, 8
Glassblower's Tools: 30 gp, 5
Jeweler's Tools: 25 gp, 2
Leatherworker's Tools: 5 gp, 5
Mason's Tools: 10 gp, 8
Painter's Supplies: 10 gp, 5
Potter's Tools: 10 gp, 3
Smith's Tools: 20 gp, 8
Tinker's Tools: 50 gp, 10
Weaver's Tools: 1 gp, 5
Woodcarver's Tools: 1 gp, 5
Disguise Kit: 25 gp, 3
Forgery Kit: 15 gp, 5
Herbalism Kit: 5 gp, 3
Navigator's Tools: 25 gp, 2
Poisoner's Kit: 50 gp, 2
Thieves' Tools: 25 gp, 1
Bagpipes: 30 gp, 6
Drum: 6 gp, 3
Dulcimer: 25 gp, 10
Flute: 2 gp, 1
Horn: 3 gp, 2
Lute: 35 gp, 2
Lyre: 30 gp, 2
Pan Flute: 12 gp, 2
Shawm: 2 gp, 1
Viol: 30 gp, 1
Camel: 50 gp
Elephant: 200 gp
Horse, Draft: 50 gp
Horse, Riding: 75 gp
Mastiff: 25 gp
Pony: 30 gp
Warhorse: 400 gp
Carriage: 100 gp, 600
Cart: 15 gp, 200
Chariot: 250 gp, 100
Feed (per day): 5 cp, 10
Saddle, Exotic: 60 gp, 40
Saddle, Military: 20 gp, 30
Saddle, Riding: 10 gp, 25
Sled: 20 gp, 300
Stabling (per day): 5 sp
Wagon: 35 gp, 400
Galley: 30000 gp
Keelboat: 3000 gp
Longship: 10000 gp
Rowboat: 50 gp
Sailing Ship: 10000 gp
Warship: 25000 gp`

/** A bracket may be left out when looking for a name. Metals have none: whoever writes "Gold" means coins. */
export const gearOf2014 = `
Abacus: 2 gp, 2
Arrow (bow): 5 cp, 0.05
Blowgun Needle: 2 cp, 0.02
Crossbow Bolt: 5 cp, 0.075
Totem: 1 gp
Chalk (1 piece): 1 cp
Clothes, Common: 5 sp, 3
Clothes, Costume: 5 gp, 4
Fishing Tackle: 1 gp, 4
Flask or Tankard: 2 cp, 1
Hammer: 1 gp, 3
Hammer, Sledge: 2 gp, 10
Hourglass: 25 gp, 1
Jug or Pitcher: 2 cp, 4
Mess Kit: 2 sp, 1
Pick, Miner's: 2 gp, 10
Piton: 5 cp, 0.25
Robes: 1 gp, 4
Rope, hempen (50 feet): 1 gp, 10
Rope, silk (50 feet): 10 gp, 5
Scale, Merchant's: 5 gp, 3
Sealing Wax: 5 sp
Signet Ring: 5 gp
Soap: 2 cp
Spellbook: 50 gp, 3
Whetstone: 1 cp, 1
Burglar's Pack: 16 gp, 47.5
Diplomat's Pack: 39 gp, 36
Dungeoneer's Pack: 12 gp, 61.5
Entertainer's Pack: 40 gp, 38
Explorer's Pack: 10 gp, 59
Priest's Pack: 19 gp
Scholar's Pack: 40 gp
Dice Set: 1 sp
Playing Card Set: 5 sp
Donkey or Mule: 8 gp
Bit and Bridle: 2 gp, 1
Saddle, Pack: 5 gp, 15
Saddlebags: 4 gp, 8
Wheat (1 lb.): 1 cp, 1
Flour (1 lb.): 2 cp, 1
Chicken: 2 cp
Salt (1 lb.): 5 cp, 1
Iron, 1 lb.: 1 sp, 1
Canvas (1 sq. yd.): 1 sp
Copper, 1 lb.: 5 sp, 1
Cotton Cloth (1 sq. yd.): 5 sp
Ginger (1 lb.): 1 gp, 1
Goat: 1 gp
Cinnamon (1 lb.): 2 gp, 1
Pepper (1 lb.): 2 gp, 1
Sheep: 2 gp
Cloves (1 lb.): 3 gp, 1
Pig: 3 gp
Silver, 1 lb.: 5 gp, 1
Linen (1 sq. yd.): 5 gp
Silk (1 sq. yd.): 10 gp
Cow: 10 gp
Saffron (1 lb.): 15 gp, 1
Ox: 15 gp, 1500
Gold, 1 lb.: 50 gp, 1
Platinum, 1 lb.: 500 gp, 1`

/**
 * Packs stand in both edition lists because their weights differ; each edition has its own keys,
 * so they don't clash. Within one edition, a key shared by items of different price or weight
 * finds none of them: plain "Spell Scroll" fits the 30 gp and the 50 gp line, so it gets no price.
 * Scrolls from level 2 up are made from rarities elsewhere. The count in brackets after ammunition
 * is divided out: "Arrows (20)" at 100 copper gives 5 copper and 0.05 pounds apiece. Sling
 * bullets, 4 copper for 20, round up to the minimum of 1 copper and keep the bundle's price beside
 * it.
 */
export const gearOf2024 = `
Arrows (20): 1 gp, 1
Bolts (20): 1 gp, 1.5
Bullets, Firearm (10): 3 gp, 2
Bullets, Sling (20): 4 cp, 1.5
Needles (50): 1 gp, 1
Costume: 5 gp, 4
Flask: 2 cp, 1
Jug: 2 cp, 4
Map: 1 gp
Potion of Healing: 50 gp, 0.5
Robe: 1 gp, 4
Spell Scroll (Cantrip): 30 gp
Spell Scroll (Level 1): 50 gp
String: 1 sp
Burglar's Pack: 16 gp, 42
Diplomat's Pack: 39 gp, 39
Dungeoneer's Pack: 12 gp, 55
Entertainer's Pack: 40 gp, 58.5
Explorer's Pack: 10 gp, 55
Priest's Pack: 33 gp, 29
Scholar's Pack: 40 gp, 22
Dice: 1 sp
Playing Cards: 5 sp
Mule: 8 gp`
