// 2048 words that are easy to write down and hard to take for one another.
export const ENGLISH_WORDS = `
abbey ability absence acacia academy accent accident account acorn acrobat action actor adapter
address admiral adult advance adventure advice aerial affair agency agenda agent airline airport
aisle alarm album alcove alert algebra alibi alliance almond alphabet altar aluminum amateur
amber ambition ambulance ancestor anchor angel animal ankle answer antenna antique anvil
apartment appetite apple approach apricot april apron aquarium arcade archer architect archive
arctic arena argument armchair armor army aroma arrival arrow article artist aspect aspen
asphalt assembly assistant asteroid athlete atlas atom attempt attic attitude auction audience
august aunt author autograph autumn avalanche avenue avocado award axis axle baby backpack
badger bag baggage baker balance balcony ballad balloon ballot bamboo banana bandage banjo
banner banquet barber bargain barge barley barometer baron barrel barrier basement basin basket
bass bathroom battery bazaar beacon bean beauty beaver bedroom bee beetle beggar beginning
behavior belief bench benefit beret bicycle binder biography birch bird birthday biscuit bishop
bison blackbird blanket blaze blizzard blossom blouse blueprint board body boiler bolt bonfire
bonus bookshelf border bottle boulder boundary bouquet bowl boxer bracelet brake branch bravery
bread breakfast breath breeze brewery brick bride brief broadcast broccoli broker bronze brooch
brook brother brow brush bubble bucket buckle budget buffalo bugle builder bulb bullet bumper
bundle bunker buoy burden bureau burrow bus business bustle butcher butter butterfly button
buyer cabbage cabin cabinet cable cactus cafe calendar calf camel camera campaign campus canal
canary candidate candle candy cannon canoe canvas canyon capital captain caption caramel caravan
carbon card cardinal career cargo carnival carol carpenter carpet carpool carriage carrot
cartoon cashew casino castle catalog catfish cathedral cauldron caviar cedar ceiling celery
cellar cello cement census center century cereal ceremony chain chalk chamber champion chance
channel chapel chapter character charcoal chariot charity charm chat checkers cheese cheetah
chef chemist cherry chest chestnut chicken child childhood chimney chip chipmunk chocolate
choice choir chord chorus cigar cinder cinema cinnamon circle circus citizen citrus city
clarinet class classroom cleaner clearance clerk client cliff climate climber clinic cloak
closet cloth clothing cloud clover clown club clump coach cobalt cobbler cocoa coconut code
coffee coin collector college colony color column comb comedy comet comfort comic command
company compass compost comrade concert concrete condor conductor confetti contact container
continent contract cook cookie copilot copper copy coral corner costume cottage cotton council
counter country couple coupon courage court cousin cow cowboy coyote crab cracker cradle craft
crane crater crayon creature credit creek cricket crocus cross crossroad crossword crowd cruise
crumb crystal cuckoo cucumber cuisine cup cupboard curator curfew curl currant current curry
curtain curve cushion custom customer cutlery cycle cyclone cymbal cypress daffodil dagger daisy
dancer dandelion darling dash data daughter daylight deadline dealer debate debt decade december
decision decor deer defense degree delta demand democracy denim density dentist depth deputy
desert design dessert detective devotion dew diagram dial dialect diamond diary diesel digit
dignity dimple dinner dinosaur diploma diplomat direction dirt discovery disguise disk distance
district divide dividend doctor doll dollar dolphin domain donkey door doorbell doorway dormouse
dot doubt dough downtown dozen dragon dragonfly drama drawer drawing dream drift driftwood drink
driver driveway drizzle drop drum duet duke duty dwarf eagle earth easel echo eclipse economy
editor effort egg eggplant elbow elbowroom elder election electric elegance elegy elephant
elevator elm embassy emblem emerald emission emotion emperor empire employee encore energy
engine engineer engraving enigma entrance envelope episode epoch equation equator era eraser
errand escape essay estate eternity evening event evidence example exhibit exit expert explorer
export express eye eyebrow eyelash fabric factory fairy faith falcon fall family fan fancy
farewell farmer fashion fate father faucet feast february feeling fellow fence fern ferry
festival fever fiber fiction fiddle field fiesta figure file filter final finch finish firefly
fireplace firewood firm fisherman flag flamingo flannel flask flavor fleet flight flint flipper
float flock flood florist flour flower flute fly foam focus folder folk football footpath
footprint forecast foreman forest forge formula fort fortune forum fossil foundry fountain fox
fraction fracture fragment frame freedom freeze freight friday fridge friend frigate frog
frontier frost fruit fuel function fund funnel fur furnace furniture future gadget galaxy gale
gallery gallon gander garage garden gardener garland garlic garment gas gateway gazebo gazelle
general genius gentleman gentry geography geology geometry gesture geyser ghost giant gift
ginger giraffe girl glacier globe glory glossary glue goat goblet gold goldfish gondola goodness
goose gorilla gospel gourmet governor grace graduate grammar granary grandson granite graph
grass gratitude gravel gravity gray green greeting grill grin grocery grotto ground group grove
guard guardian guidance guide guitar gull gumball gust gym gypsum habit hairpin halo hammer
hammock hamster hand handle handshake happiness harbor hardware harmony harness harp harvest
harvester hawk hay hazel headline health heart heaven hedge hedgehog height heir helmet help
helper herald herd heritage hermit heron herring highway hike hinge hint hippo history hockey
holiday hollow holly homework honesty honey honeycomb honor hoof hope horizon horse hospital
hostess hotel hour household hub human hunger hunter hurdle hurricane husband hyacinth hydrogen
hymn iceberg icicle idea identity idol igloo image imprint incense index industry infant inn
inspector instinct insurance interest interval interview intuition invention iris iron island
islet ivory ivy jacket jackpot jaguar jam january jasmine javelin jazz jeans jelly jersey jet
jewel jigsaw jockey joint joke journal journey joy judge juggler juice jukebox jumper june
jungle juniper jury justice kangaroo karate kayak keeper kennel kernel kettle key keyboard kid
kidney kindness kingdom kiosk kiss kitchen kitten kiwi knapsack knee knife knight knot knowledge
koala label labor ladder ladle lady lagoon lance landmark landscape language lantern larch lark
laser lasso laugh laundry laurel lava lavender lawmaker lawn lawyer lead leaflet league leather
lecture legacy legend leisure lemon lemonade length lens leopard lesson letter lettuce level
librarian library license life lifeboat lifeguard lightning lilac lily limb limit limousine
linen lining link lion lip lipstick liquid list liter livestock lizard llama loaf lobby lobster
locket locust lodge log logic longitude lookout loop lord lotus lounge love luck luggage lullaby
lung luster luxury lynx lyric macaroni machine mackerel magazine magic magnet magnolia magpie
maid mailbox majesty mammal mammoth manager mandolin mansion mantle manual map maple marathon
marble margin marigold marina market marsh marshal marvel mason mast master matter mattress
mayor maze meadow measure meat mechanic medicine melody melon member memory menu merchant
mercury mercy meridian merit mermaid message metal meteor method microbe midday midnight
migration millet mind miner mineral miniature minister minstrel minute miracle mirror mischief
mission mitten mixture modem moisture molasses molecule moment momentum monarch monday monitor
monk monkey monster month monument moon morning morsel mosaic mosquito moss mother motion
motorist motto mountain mouse movie mud muffin mule mural muscle museum mushroom music musician
musket muslin mustang mustard mystery myth name napkin narrator nation nature navigator navy
neck necklace necktie nectar needle neighbor neon nephew nerve network newborn newspaper nickel
nightfall nobility noise nomad noodle north nostalgia note notebook notice noun novel november
nozzle number nurse nursery nut nutmeg nutrition nylon oar oasis oatmeal obelisk object oboe
observer ocean october octopus odor offer office officer offspring oilcloth olive omelet opal
opener opera operator opinion opponent optician option oracle orange orbit orchard orchestra
orchid organ origin ornament orphan ostrich otter outfit outline outpost oven overcoat overture
owner oxygen oyster package paddock page painter pair pajamas palace palette palm pamphlet
pancake panda panel panther pantry papaya paper paprika parachute parade paradise paragraph
parasol parcel parent parlor parrot parsley partner partridge party passage passenger passion
passport pasta pastime pastry pasture path pathway patience patient patrol pattern pause
pavement paving paw peach peacock peak peanut pearl peasant pebble pedal peddler pelican pelt
pen pencil pendulum penguin peninsula penny pension people pepper perfume pergola period
periscope permit person petition phantom pheasant phoenix phone photo phrase physics pianist
piano pickle picnic picture piece pier pig pigeon piglet pilgrim pill pillar pillow pilot
pineapple pinwheel pioneer pipe pirate pistachio pitch pitcher pizza planet plank plaster
platform platter play player plaza pleasure plow plum plumber plural plywood pocket podium poet
poetry police policy pollen pollution polo pony pool popcorn poplar porcelain porridge portal
porter portion portrait position postcard poster postman potato pottery pouch poultry powder
prairie praise precision prelude premium present press priest prince princess principle print
prism privacy privilege prize problem process professor profit program project promise proof
propeller prophet province prune public pudding puddle puffin pulley pulse pump pumpkin punch
pupa pupil puppet puppy purchase purple purpose puzzle pyramid quail quality quarry quarter
quartz queen query quest question queue quicksand quilt quiver quiz quota rabbit raccoon racket
radar radiator radish railway rainbow raincoat rainfall raisin ramp rank raspberry rat ratio
rattle raven razor reader realm reason rebel receipt recipe recruit rectangle red redwood reef
referee refuge region regret reindeer relay relic relief remedy remote rent repair reptile
republic rescue reservoir resident respect result reunion rhubarb rhyme rhythm rib ribbon rice
rickshaw riddle rider rifle ring ripple ritual riverbank roadside robin robot rock romance room
rooster rose rosemary rotation rotor route routine rover rowboat royalty rubber rudder rug rugby
ruin ruler rumor runner runway saddle safari safety saffron saga sailboat sailor saint salad
salary salmon salt salute sample sanctuary sandal sandstone sandwich sapphire sardine satellite
satin saturday saucer sausage savanna sawmill saxophone scale scarecrow scarf scenery scent
schedule scholar school science scooter scout screen screw script scroll sculptor sculpture
seagull seal seashell season seaweed second secret secretary sector seesaw segment semester
senator sense sentence sentry september sequence serpent servant sesame session settler shadow
shaft shampoo shape shawl sheet shelf shelter shepherd sheriff shield shipyard shoelace shop
shore shoreline shortcut shoulder shovel showcase shower shrimp shrub shutter shuttle sidewalk
siege sign signal signature silence silk silver singer sister site skater skeleton sketch skin
skirt skull sky skylark skyline slate sled sleep sleeve slide slipper slogan slope smell smile
smoke snack snail snake snow snowball snowflake snowman soccer society sofa soil soldier soloist
solstice sonata song sonnet soprano sorbet sound soup source souvenir spaceship spade spaniel
spark sparrow spatula speaker spear species spectacle spectrum speech speed sphere spider
spinach spine spiral spirit splash sponge spoon sport spotlight spray spring spruce squadron
square squash squid squirrel stable stadium staff stage stair staircase stand staple starch
starfish station statue steak steamship steel stencil step steppe steward stitch stock stocking
stomach stool stopwatch storage story stove strategy straw stream street string stripe stroller
student studio study style subject submarine suburb subway success sugar suit suitcase summer
summit sun sunbeam sunday sundial sunflower sunlight sunrise sunset supper supply surface
surfboard surfer surgeon surprise sushi suspect suspense swallow swamp swan sweater swift
swimmer swing sword syllable symbol symmetry symphony syrup system tablet tadpole tail tailor
talent tangerine tango tape tapestry target tart task tassel taste tavern taxi tea teacher
teammate teapot teaspoon telegram telephone telescope temple tempo tenant tennis term terrace
terrier territory text textbook texture theater theme theory thermos thesis thief thimble thing
thistle thorn thought thread threshold throat throne thrush thumb thunder thursday ticket tiger
timber time tin tissue title toad toast tobacco tomato tomorrow tongue toolbox tooth top topaz
topic torch tornado torpedo tortoise total toucan tourist towboat tower town track tractor trade
tradesman tradition traffic train trainer tram trapeze travel traveler treadmill treasure treaty
tree trellis trend triangle tribe tribune tricycle trip trolley trombone trophy trouble trousers
trout trowel trumpet trunk trust truth tube tuesday tugboat tulip tuna tundra tunnel turban
turbine turkey turnip turquoise turtle tutor tutorial twig twilight tycoon typist umbrella
umpire uncle underpass uniform union universe upland urchin user utensil vacancy vacation
vaccine vacuum valet valley valve vanilla vantage vapor variety vase vault vector vegetable
vehicle veil velvet vendor veranda verb verdict verse vertex vessel veteran viaduct vicar
vicinity victory video view viewpoint village vine vinegar vineyard vintage viola violet violin
virtue visa vision visitor visor vitamin vocal voice volcano volume voter voyage wafer wagon
waiter walk wallet wallpaper walnut walrus waltz warden wardrobe warehouse warrior wasp watch
watchman waterfall waterway wave wax wayside wealth weather weaver web wedding wednesday week
weekday weekend weight welcome well west whale wharf wheat wheel whisker whisper whistle wicker
widow width wild willow windmill window windsock winter wire wisdom wish witness wizard wolf
woman wonder wood workbench worker workshop world worm worship wreath wrench wrist writer yacht
yarn year yellow yesterday yoga yogurt youth zebra zeppelin zero zigzag zinc zipper zodiac zone
zoo
`
  .trim()
  .split(/\s+/)
