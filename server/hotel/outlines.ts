import type { Duty } from '../core/house/duties.ts'

/** The categories of a hotel, as outlines: what is indented stands below the line before it. */
export interface Outlines {
  task: string
  /** The category that new tasks get. */
  usualTask: string
  repair: string
  guest: string
  /** Who looks after what is asked for, where it isn't the reception. */
  guestDuties: Record<string, Duty>
  machines: string
  handbook: string
  /** What ideas are about. */
  ideas: string[]
  lostAndFound: string
  /** Where things happen besides the rooms. */
  places: string
  floor: string
  /** For each kind of template. */
  templates: Record<'handover' | 'news' | 'idea' | 'article' | 'task' | 'walk' | 'inspection' | 'calendar', string>
  /** The template category that only administrators fill. */
  fromHeadOffice: string
  /** Fields that entries carry, with their choices. */
  metaTypes: { type: 'tag' | 'text' | 'select' | 'mselect'; name: string; choices?: string[] }[]
}

export const english: Outlines = {
  usualTask: 'General',
  task: `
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
  repair: `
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
  guest: `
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
  guestDuties: { Room: 'rooms', 'Food and drink': 'food', Temperature: 'technics' },
  machines: `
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
  ideas: ['Guests', 'Team', 'Environment', 'Technology'],
  handbook: `
    Our hotel
      House rules
      Who is who
      History
    Front office
      Check-in
        Groups
        Children
      Check-out
      Reservation system
      Complaints
    Housekeeping
      Standards
        Guest rooms
        Bathrooms
        Public areas
      Products and dosing
    Food and beverage
      Breakfast
      Hygiene
        Temperatures
        Cleaning plans
    Technical service
      Keys and locks
      Heating
      Fire alarm system
    Safety
      Fire
      First aid
      Data protection
    Staff
      Holidays
      Illness
      Uniform`,
  lostAndFound: `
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
  places: `
    Ground floor
      Lobby
        Front desk
        Luggage room
        Lifts
      Restaurant
        Terrace
      Bar
      Kitchen
        Cold store
        Dishwashing
      Conference
        Room Harbour
        Room Lighthouse
        Room Pier
    Basement
      Laundry
      Boiler room
      Staff rooms
      Store
    Spa
      Pool
      Sauna
      Gym
    Outdoors
      Car park
      Garden
      Bins`,
  floor: 'Floor',
  templates: {
    handover: `
      Shifts
        Early
        Late
        Night
      Incidents`,
    news: `
      Staff news
      Events
      Maintenance work`,
    idea: `
      For guests
      For us`,
    article: `
      Instructions
        Step by step
      Checklists
      Contacts`,
    task: `
      Daily
      Weekly
      Events`,
    walk: `
      Opening
      Closing
      Night round`,
    inspection: `
      Rooms
      Kitchen
      Fire safety`,
    calendar: `
      Meetings
      Training`,
  },
  fromHeadOffice: 'From head office',
  metaTypes: [
    { type: 'tag', name: 'Keywords' },
    { type: 'text', name: 'Contact' },
    { type: 'select', name: 'Meant for', choices: ['All staff', 'Managers', 'Trainees'] },
    { type: 'mselect', name: 'Shifts', choices: ['Early', 'Late', 'Night'] },
  ],
}

export const german: Outlines = {
  usualTask: 'Allgemein',
  task: `
    Allgemein
    Empfang
      Anreisen
        Gruppen
        Stammgäste
      Abreisen
      Kasse
    Etage
      Zimmer
        Grundreinigung
        Wäsche
      Öffentliche Bereiche
    Gastronomie
      Frühstück
      Restaurant
        Reservierungen
        Speisekarte
      Küche
        Hygiene
        Bestellungen
    Veranstaltungen
    Personal
      Dienstpläne
      Schulungen
    Einkauf
    Sicherheit`,
  repair: `
    Bad
      Armaturen
      Dusche
        Abfluss
        Duschkopf
      Toilette
      Lüftung
    Elektrik
      Beleuchtung
        Decke
        Nachttisch
        Flur
      Steckdosen
    Heizung und Klima
      Heizkörper
      Klimaanlage
    Möbel
    Türen und Fenster
      Türschloss
        Kartenleser
        Batterie
      Fenster
      Vorhänge
    Fernseher und Internet
    Küchengeräte
    Aufzug
    Außenbereich`,
  guest: `
    Zimmer
      Handtücher
      Kissen und Decken
      Reinigung
      Zustellbett
    Essen und Trinken
      Zimmerservice
      Minibar
      Unverträglichkeiten
    Hilfe
      Gepäck
      Taxi
      Weckruf
    Beschwerde
      Lärm
      Temperatur`,
  guestDuties: { Zimmer: 'rooms', 'Essen und Trinken': 'food', Temperatur: 'technics' },
  machines: `
    Heizung und Wasser
      Kessel
      Pumpen
    Lüftung und Klima
    Aufzüge
    Brandschutz
      Brandschutztüren
    Küche
    Wäscherei
    Zähler
    Außenbereich`,
  ideas: ['Gäste', 'Team', 'Umwelt', 'Technik'],
  handbook: `
    Unser Haus
      Hausordnung
      Wer ist wer
    Empfang
      Check-in
        Gruppen
      Check-out
    Etage
      Standards
        Zimmer
        Bäder
      Reinigungsmittel
    Gastronomie
      Frühstück
      Hygiene
        Temperaturen
    Technik
      Schließanlage
      Brandmeldeanlage
    Sicherheit
      Brandschutz
      Erste Hilfe
      Datenschutz
    Personal
      Urlaub
      Krankheit`,
  lostAndFound: `
    Kleidung
    Elektronik
      Handys
      Ladegeräte
    Schmuck
    Dokumente
    Sonstiges`,
  places: `
    Erdgeschoss
      Lobby
        Empfang
        Gepäckraum
      Restaurant
        Wintergarten
      Küche
        Kühlraum
      Tagungsraum Linde
      Tagungsraum Ahorn
    Keller
      Wäscherei
      Heizungsraum
      Personalräume
    Außenbereich
      Parkplatz
      Garten`,
  floor: 'Etage',
  templates: {
    handover: `
      Schichten
        Früh
        Spät
        Nacht
      Vorfälle`,
    news: `
      Personal
      Veranstaltungen`,
    idea: `
      Für Gäste
      Für uns`,
    article: `
      Anleitungen
      Checklisten`,
    task: `
      Täglich
      Wöchentlich`,
    walk: `
      Öffnen
      Schließen`,
    inspection: `
      Zimmer
      Küche`,
    calendar: `
      Besprechungen
      Schulungen`,
  },
  fromHeadOffice: 'Aus der Zentrale',
  metaTypes: [
    { type: 'tag', name: 'Stichwörter' },
    { type: 'select', name: 'Gedacht für', choices: ['Alle', 'Leitung', 'Azubis'] },
  ],
}
