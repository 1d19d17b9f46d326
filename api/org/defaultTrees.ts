/**
 * Types and categories that a new hotel starts with, by tree. Indentation shows the levels. The texts are translated in
 * the section "lists" of the catalogs.
 */
export const defaultTrees = {
  taskCategories: `
    General
    Front office
      Arrivals
        Groups
        Early arrivals
        VIP
      Departures
      Cash desk
    Housekeeping
      Guest rooms
        Deep cleaning
        Linen
      Public areas
      Laundry
    Food and beverage
      Breakfast
      Restaurant
        Reservations
        Menu
      Bar
      Kitchen
        Hygiene
        Orders
    Events
      Conferences
      Weddings
    Staff
      Rosters
      Training
        Fire safety
        First aid
    Purchasing
    Safety`,
  'template handover': `
    Shifts
      Early
      Late
      Night
    Incidents`,
  'template news': `
    Staff news
    Events
    Maintenance work`,
  'template idea': `
    For guests
    For us`,
  'template article': `
    Instructions
      Step by step
    Checklists
    Contacts`,
  'template task': `
    Daily
    Weekly
    Events`,
  'template walk': `
    Opening
    Closing
    Night round`,
  'template inspection': `
    Rooms
    Kitchen
    Fire safety`,
  'template calendar': `
    Meetings
    Training`,
  assetTypes: `
    Heating and water
      Boilers
      Pumps
    Air and cooling
    Lifts
    Fire protection
      Fire doors
    Kitchen
    Laundry
    Meters
    Outdoors`,
  repairTypes: `
    Bathroom
      Taps
      Shower
        Drain
        Shower head
        Glass door
      Toilet
      Extractor fan
    Electrical
      Lights
        Ceiling
        Bedside
        Corridor
      Sockets
      Power cut
    Heating and cooling
      Radiator
      Air conditioning
        Noise
        Water leak
        Remote control
    Furniture
      Bed
      Wardrobe
      Chairs and tables
    Doors and windows
      Door lock
        Key card reader
        Battery
      Window
      Curtains and blinds
    Television and internet
      Television
      WLAN
      Telephone
    Kitchen equipment
      Dishwasher
      Oven
      Cold store
    Lift
    Outdoors`,
  guestTypes: `
    Room
      Towels
      Pillows and blankets
      Cleaning
      Extra bed
      Cot
    Food and drink
      Room service
      Minibar
      Allergies
    Help
      Luggage
      Taxi
      Wake-up call
      Doctor
    Complaint
      Noise
      Temperature
      Service
    Celebration`,
  tmToolType_lostAndFound: `
    Clothing
      Coats
      Shoes
    Electronics
      Phones
      Chargers
    Jewellery
    Documents
    Toys
    Other`,
}
