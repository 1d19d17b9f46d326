/** The trees of the demo hotels, besides the default lists. Indented lines are children of the line above. */
interface Outlines {
  handbook: string
  /** Categories of ideas. */
  ideas: string[]
  /** Locations other than guest rooms. */
  places: string
  floor: string
  /** The template category that only administrators can edit. */
  fromHeadOffice: string
  /** Metadata fields of entries, with their options. */
  metaTypes: { type: 'tag' | 'text' | 'select' | 'mselect'; name: string; choices?: string[] }[]
}

export const english: Outlines = {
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
  fromHeadOffice: 'From head office',
  metaTypes: [
    { type: 'tag', name: 'Keywords' },
    { type: 'text', name: 'Contact' },
    { type: 'select', name: 'Meant for', choices: ['All staff', 'Managers', 'Trainees'] },
    { type: 'mselect', name: 'Shifts', choices: ['Early', 'Late', 'Night'] },
  ],
}

export const german: Outlines = {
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
  fromHeadOffice: 'Aus der Zentrale',
  metaTypes: [
    { type: 'tag', name: 'Stichwörter' },
    { type: 'select', name: 'Gedacht für', choices: ['Alle', 'Leitung', 'Azubis'] },
  ],
}
