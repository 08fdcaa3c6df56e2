/** Two hundred lines of equipment as people write them, each with what all of it is worth. */
export const writtenEquipment = `
Shortsword = 10 gp
Short swords (2) = 20 gp
great axe = 30 gp
Handaxe x2 = 10 gp
Dagger = 2 gp
Javelins (4) = 2 gp
quarter staff = 2 sp
Maul = 10 gp
Sling = 1 sp
Crossbow, light = 25 gp
Longbow = 50 gp
Shortbow = 25 gp
20 arrows = 1 gp
Arrows x40 = 2 gp
Arrows: 20 = 1 gp
Arrows 20 = 1 gp
20 sling bullets = 4 cp
Sling bullets (20) = 4 cp
Darts (10) = 5 sp
Scimitar = 25 gp
Net = 1 gp
Leather Armour = 10 gp
Studded leather = 45 gp
Scalemail = 50 gp
Chainmail = 75 gp
Half plate = 750 gp
Plate armor = 1500 gp
Plate mail = 1500 gp
A shield = 10 gp
Backpack = 2 gp
Blanket = 5 sp
Rope = 1 gp
50 feet of hempen rope = 1 gp
Hempen rope, 50 feet = 1 gp
50ft hemp rope = 1 gp
50 feet of silk rope = 10 gp
10 torches = 1 sp
Torches x10 = 1 sp
10 days of rations = 5 gp
Rations x5 = 25 sp
5 rations = 25 sp
Waterskin = 2 sp
Waterskin (full) = 2 sp
Crowbar = 2 gp
10 pitons = 5 sp
10 iron spikes = 1 gp
Grappling hook = 2 gp
Lantern, hooded = 5 gp
2 flasks of oil = 2 sp
Oil flasks (3) = 3 sp
Ball bearings (bag of 1,000) = 1 gp
Bag of 1,000 ball bearings = 1 gp
1000 ball bearings = 1 gp
Caltrops (20) = 1 gp
Bag of caltrops = 1 gp
10 foot pole = 5 cp
10ft pole = 5 cp
Ladder = 1 sp
Mirror = 5 gp
2 sacks = 2 cp
Pouch (with 15 gp) = 5 sp
Spellbook = 50 gp
Ink (1 ounce bottle) = 10 gp
Parchment (5 sheets) = 5 sp
5 sheets of paper = 1 gp
Holy symbol = 5 gp
Amulet (holy symbol) = 5 gp
Holy water = 25 gp
Acid vial = 25 gp
Alchemists Fire x2 = 100 gp
Climber's kit = 25 gp
Forgery kit = 15 gp
Poisoner's kit = 50 gp
Smith's tools = 20 gp
Tinkers tools = 50 gp
Dice set = 1 sp
Playing cards = 5 sp
Explorer's pack = 10 gp
Scholar's pack = 40 gp
Clothes, common = 5 sp
Fine clothes (2 sets) = 30 gp
Costume = 5 gp
Crystal (arcane focus) = 10 gp
Potion of healing = 50 gp
Potions of Healing (2) = 100 gp
Healing Potion x3 = 150 gp
Potion of Greater Healing = 200 gp
Potion of Healing (Greater) = 200 gp
+1 longsword = 400 gp
Longsword, +1 = 400 gp
Cloak of Protection = 400 gp
Boots of Elvenkind = 400 gp
Flame Tongue longsword = 4000 gp
Mule = 8 gp
Pair of daggers = 4 gp
Crossbow Bolts = 5 cp
Arrow = 5 cp
Pouch (belt) = 5 sp
Greatsword (two-handed) = 50 gp
Longsword (1d8 slashing) = 15 gp
Flail = 10 gp
Sickle = 1 gp
Club = 1 sp
Hide = 10 gp
Ring mail armor = 30 gp
Chainmail armor = 75 gp
Leather armor (worn) = 10 gp
Plate armor +1 = 4000 gp
Dagger +1 (returning) = 400 gp
Shield, +2 = 4000 gp
Rations (5) = 25 sp
Trail rations (3 days) = 15 sp
3 days' worth of rations = 15 sp
Candle = 1 cp
Soap = 2 cp
Ten pitons = 5 sp
Iron Pot = 2 gp
Miner's pick = 2 gp
Sledge hammer = 2 gp
Fishing tackle = 1 gp
10 feet of chain = 5 gp
Steel mirror (small) = 5 gp
Hourglass = 25 gp
Scales, merchant's = 5 gp
Vial = 1 gp
Perfume = 5 gp
Vial of perfume = 5 gp
Robe = 1 gp
Reliquary = 5 gp
Yew wand = 10 gp
Wand (arcane focus) = 10 gp
Tent = 2 gp
Tent (2-person) = 2 gp
Immovable rod = 400 gp
Ring of fire resistance = 4000 gp
Potion of Hill Giant Strength = 200 gp
Potion of invisibility = 20000 gp
Spell scroll (1st level) = 50 gp
Staff of Healing = 4000 gp
Staff of the Python = 400 gp
Mithral chain shirt = 400 gp
Mithral Armor (Half Plate) = 400 gp
Vicious rapier = 4000 gp
Winged boots = 400 gp
Bracers of Defense = 4000 gp
Decanter of Endless Water = 400 gp
Cook's utensils = 1 gp
Navigators tools = 25 gp
Carpenter's tools = 8 gp
Artisan's tools (mason's tools) = 10 gp
Pan flute = 12 gp
Bagpipes = 30 gp
Horn = 3 gp
Saddlebags = 4 gp
Bit and bridle = 2 gp
Cart = 15 gp
Donkey = 8 gp
Goat = 1 gp
Explorer's Pack (backpack, bedroll, mess kit) = 10 gp
Backpack: 2 = 4 gp
10 lb. flour = 2 sp
Salt = 5 cp
Blowgun needles (50) = 1 gp
Map = 1 gp
Spellbook (6 spells) = 50 gp
3 flasks of alchemist's fire = 150 gp
Alchemist's fire (2 flasks) = 100 gp
Ink (2 bottles) = 20 gp
Wand of Fireballs (3 charges) = 4000 gp
Potion of healing (2d4+2) = 50 gp
Bag of beans = 4000 gp
String = 1 sp
Ball of string = 1 sp
Parchment = 1 sp
Chalk = 1 cp
Bucket = 5 cp
Basket = 4 sp
Whetstone = 1 cp
Half-plate = 750 gp
Half plate +1 = 4000 gp
A set of fine clothes = 15 gp
One dagger = 2 gp
1 dagger = 2 gp
The Defender = 200000 gp
Plate = 1500 gp
Oil of Sharpness = 20000 gp
Paper = 2 sp
2 maps = 2 gp
Javelin of Lightning = 400 gp
Longsword of wounding = 4000 gp
Longsword [+1] = 400 gp
Longsword (holy avenger) = 200000 gp
Longsword - Flame Tongue = 4000 gp
Potion (healing) = 50 gp
Potion of Healing (unidentified) = 50 gp
Bag (holding) = 400 gp
20 Arrows (quiver) = 1 gp
Mastiff (Rex) = 25 gp
Basic poison = 100 gp
2x Dagger = 4 gp
Dagger (2x) = 4 gp
Set of traveler's clothes = 2 gp
Clothes, common (2) = 1 gp`

/** Of these, nobody knows what they are worth without asking. */
export const pricelessEquipment = `
20 sling stones
Shortbow, 20 arrows
Silvered dagger
Dagger (silvered)
Arrows (+1)
Adamantine Armor
Gold
50 gold
Gold (15)
Silver
Beans
Jar of beans
Quiver of arrows
Quiver with 20 arrows
Box of candles
Bag of salt
100 feet of rope
Rope (100 ft)
Hempen rope (100 feet)
Staff
Crossbow
Lantern
Grandmother's locket
A letter from a dead colleague
Sword
Scroll of Fireball
Spell Scroll (Fireball)
Broken longsword
Longsword (broken)
Potion
Ring
Crystal ball
Trinket: a 1-inch cube
Belt of Giant Strength
Holding
Pouch of gold
Tricks
Empty vial
+1
Iron ring
Gold ring
Robe of Hades
Book of Exalted Deeds
Horn of plenty
Staff of birdcalls
Wand of smiles
Cloak
Cloak of many fashions
Hat
Gem
Potion of Fire Breath
Shield of Faith
Shield spell scroll
Mithral
Adamantine
Resistance
Speed
Flying
Fire
Leather boots
Leather pouch
Leather gloves
Hide bag
Tin plate
Dinner plates (4)
Plates (4)
Gold chain
Pot
Pot of glue
Jar of honey
Bottle of wine
3 bottles of wine
Flask of whiskey
Case
Sharpness
Health
Massage oil
Papers
Rod
Fishing rod
Orb
Orb of Dragonkind
Crystal
Pet sheep
Throwing daggers (5)
Copper pieces: 12
Ruby (50 gp)
Bullets (20)
Sling bullets (30)
Arrows (12 left)
Rations (2 weeks)
Silk (5 yards)
Dagger (silver)
Longsword (ruined)
Arrows +1 (5)
Silvered arrows (10)
Iron spike`
