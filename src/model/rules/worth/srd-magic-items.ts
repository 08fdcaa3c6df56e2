/** Magic items by rarity; after a colon, the forms that one comes in. */
export const magicItems = {
  common: `
Potion of Climbing
Spell Scroll: Cantrip, 1st Level`,
  uncommon: `
Adamantine Armor: Chain Shirt, Scale Mail, Breastplate, Half Plate, Ring Mail, Chain Mail, Splint, Plate
Mithral Armor: Chain Shirt, Scale Mail, Breastplate, Half Plate, Ring Mail, Chain Mail, Splint, Plate
Bag of Tricks: Gray, Rust, Tan
Elemental Gem: Blue Sapphire, Yellow Diamond, Red Corundum, Emerald
Figurine of Wondrous Power: Silver Raven
Amulet of Proof against Detection and Location
Bag of Holding
Boots of Elvenkind
Boots of Striding and Springing
Boots of the Winterlands
Bracers of Archery
Brooch of Shielding
Broom of Flying
Circlet of Blasting
Cloak of Elvenkind
Cloak of Protection
Cloak of the Manta Ray
Decanter of Endless Water
Deck of Illusions
Dust of Disappearance
Dust of Dryness
Dust of Sneezing and Choking
Efficient Quiver
Eversmoking Bottle
Eyes of Charming
Eyes of Minute Seeing
Eyes of the Eagle
Gauntlets of Ogre Power
Gem of Brightness
Gloves of Missile Snaring
Gloves of Swimming and Climbing
Goggles of Night
Hat of Disguise
Headband of Intellect
Helm of Comprehending Languages
Helm of Telepathy
Immovable Rod
Javelin of Lightning
Lantern of Revealing
Medallion of Thoughts
Necklace of Adaptation
Oil of Slipperiness
Pearl of Power
Periapt of Health
Periapt of Wound Closure
Philter of Love
Pipes of Haunting
Pipes of the Sewers
Potion of Animal Friendship
Potion of Greater Healing
Potion of Growth
Potion of Hill Giant Strength
Potion of Poison
Potion of Resistance
Potion of Water Breathing
Restorative Ointment
Ring of Jumping
Ring of Mind Shielding
Ring of Swimming
Ring of Warmth
Ring of Water Walking
Robe of Useful Items
Rope of Climbing
Shield (+1)
Slippers of Spider Climbing
Spell Scroll: 2nd Level, 3rd Level
Staff of the Python
Stone of Good Luck
Trident of Fish Command
Wand of Magic Detection
Wand of Magic Missiles
Wand of Secrets
Wand of the War Mage (+1)
Wand of Web
Wind Fan
Winged Boots`,
  rare: `
Armor of Resistance: Padded, Leather, Studded Leather, Hide, Chain Shirt, Scale Mail, Breastplate, Half Plate, Ring Mail, Chain Mail, Splint, Plate
Feather Token: Anchor, Bird, Fan, Swan Boat, Tree, Whip
Figurine of Wondrous Power: Bronze Griffon, Ebony Fly, Golden Lions, Ivory Goats, Marble Elephant, Onyx Dog, Serpentine Owl
Horn of Valhalla: Silver, Brass
Ioun Stone: Awareness, Protection, Reserve, Sustenance
Ring of Resistance: Acid, Cold, Fire, Force, Lightning, Necrotic, Poison, Psychic, Radiant, Thunder
Amulet of Health
Armor of Vulnerability
Arrow-Catching Shield
Bag of Beans
Bead of Force
Belt of Dwarvenkind
Belt of Hill Giant Strength
Berserker Axe
Boots of Levitation
Boots of Speed
Bowl of Commanding Water Elementals
Bracers of Defense
Brazier of Commanding Fire Elementals
Cape of the Mountebank
Censer of Controlling Air Elementals
Chime of Opening
Cloak of Displacement
Cloak of the Bat
Cube of Force
Dagger of Venom
Dimensional Shackles
Dragon Slayer
Elven Chain
Flame Tongue
Folding Boat
Gem of Seeing
Giant Slayer
Glamoured Studded Leather
Handy Haversack
Helm of Teleportation
Horn of Blasting
Horseshoes of Speed
Instant Fortress
Iron Bands of Binding
Mace of Disruption
Mace of Smiting
Mace of Terror
Mantle of Spell Resistance
Necklace of Fireballs
Necklace of Prayer Beads
Oil of Etherealness
Periapt of Proof against Poison
Portable Hole
Potion of Clairvoyance
Potion of Diminution
Potion of Fire Giant Strength
Potion of Frost Giant Strength
Potion of Gaseous Form
Potion of Heroism
Potion of Mind Reading
Potion of Stone Giant Strength
Potion of Superior Healing
Ring of Animal Influence
Ring of Evasion
Ring of Feather Falling
Ring of Free Action
Ring of Protection
Ring of Spell Storing
Ring of the Ram
Ring of X-ray Vision
Robe of Eyes
Rod of Rulership
Rope of Entanglement
Shield (+2)
Shield of Missile Attraction
Spell Scroll: 4th Level, 5th Level
Staff of Charming
Staff of Healing
Staff of Swarming Insects
Staff of the Woodlands
Staff of Withering
Stone of Controlling Earth Elementals
Sun Blade
Sword of Life Stealing
Sword of Wounding
Wand of Binding
Wand of Enemy Detection
Wand of Fear
Wand of Fireballs
Wand of Lightning Bolts
Wand of Paralysis
Wand of the War Mage (+2)
Wand of Wonder
Wings of Flying`,
  'very rare': `
Figurine of Wondrous Power: Obsidian Steed
Horn of Valhalla: Bronze
Ioun Stone: Absorption, Agility, Fortitude, Insight, Intellect, Leadership, Strength
Amulet of the Planes
Animated Shield
Arrow of Slaying
Bag of Devouring
Belt of Fire Giant Strength
Belt of Frost Giant Strength
Belt of Stone Giant Strength
Candle of Invocation
Carpet of Flying
Cloak of Arachnida
Dancing Sword
Demon Armor
Dragon Scale Mail
Dwarven Plate
Dwarven Thrower
Efreeti Bottle
Frost Brand
Helm of Brilliance
Horseshoes of a Zephyr
Manual of Bodily Health
Manual of Gainful Exercise
Manual of Golems
Manual of Quickness of Action
Marvelous Pigments
Mirror of Life Trapping
Nine Lives Stealer
Oathbow
Oil of Sharpness
Potion of Cloud Giant Strength
Potion of Flying
Potion of Invisibility
Potion of Speed
Potion of Supreme Healing
Ring of Regeneration
Ring of Shooting Stars
Ring of Telekinesis
Robe of Scintillating Colors
Robe of Stars
Rod of Absorption
Rod of Alertness
Rod of Security
Scimitar of Speed
Shield (+3)
Spell Scroll: 6th Level, 7th Level, 8th Level
Spellguard Shield
Staff of Fire
Staff of Frost
Staff of Power
Staff of Striking
Staff of Thunder and Lightning
Sword of Sharpness
Tome of Clear Thought
Tome of Leadership and Influence
Tome of Understanding
Wand of Polymorph
Wand of the War Mage (+3)`,
  legendary: `
Horn of Valhalla: Iron
Ioun Stone: Greater Absorption, Mastery, Regeneration
Apparatus of the Crab
Armor of Invulnerability
Belt of Cloud Giant Strength
Belt of Storm Giant Strength
Cubic Gate
Deck of Many Things
Defender
Hammer of Thunderbolts
Holy Avenger
Iron Flask
Luck Blade
Plate Armor of Etherealness
Potion of Storm Giant Strength
Ring of Djinni Summoning
Ring of Elemental Command
Ring of Invisibility
Ring of Spell Turning
Ring of Three Wishes
Robe of the Archmagi
Rod of Lordly Might
Scarab of Protection
Sovereign Glue
Spell Scroll: 9th Level
Sphere of Annihilation
Staff of the Magi
Talisman of Pure Good
Talisman of the Sphere
Talisman of Ultimate Evil
Universal Solvent
Vorpal Sword
Well of Many Worlds`,
}
