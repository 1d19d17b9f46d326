/** A colleague in the demo, with a portrait that is drawn from the words of `look`: see portraits.ts. */
export interface Colleague {
  name: string
  gender: 'female' | 'male' | 'diverse'
  department: string
  position: string
  look: string
  /** Days until the colleague is back. Undefined if they aren't absent. */
  awayFor?: number
}

/** Returns the colleagues in a department. `look` begins with their pronoun. */
const group = (department: string, people: [name: string, position: string, look: string, awayFor?: number][]) =>
  people.map(([name, position, look, awayFor]): Colleague => ({
    name,
    gender: genderOf(look),
    department,
    position,
    look,
    awayFor,
  }))

function genderOf(look: string): Colleague['gender'] {
  if (look.startsWith('she')) return 'female'
  return look.startsWith('he') ? 'male' : 'diverse'
}

/** The colleagues in each hotel of the demo, besides those with a demo login. Each first name is unique. */
export const staff: Colleague[][] = [
  [
    ...group('Management', [
      ['Amara Okafor', 'Deputy manager', 'she deep black bun earrings'],
      ['Henrik Dahl', 'Sales manager', 'he pale blond side spectacles', 9],
    ]),
    ...group('Reception', [
      ['Yuki Nakamura', 'Receptionist', 'she fair black fringe'],
      ['Diego Salazar', 'Receptionist', 'he olive black short stubble'],
      ['Edith Brannigan', 'Concierge', 'she pale white bob glasses earrings'],
      ['Samuel Owusu', 'Night porter', 'he deep black cropped glasses'],
    ]),
    ...group('Housekeeping', [
      ['Katarzyna Wójcik', 'Room attendant', 'she pale blond tail'],
      ['Fatou Diallo', 'Room attendant', 'she deep black plaits earrings', 4],
      ['Lan Nguyen', 'Room attendant', 'she fair black long'],
      ['Aisha Mensah', 'Room attendant', 'she deep black bun'],
      ['Jakub Nowak', 'Room attendant', 'he pale blond short'],
      ['Marisol Vega', 'Room attendant', 'she tan black waves earrings'],
      ['Rūta Kazlauskienė', 'Room attendant', 'she pale brown bob'],
      ['Senait Haile', 'Room attendant', 'she dark black curls'],
      ['Bogdan Ilić', 'Room attendant', 'he fair black side'],
      ['Ionuț Popescu', 'Linen room', 'he fair brown short'],
      ['Teresa Almeida', 'Floor supervisor', 'she olive grey bun glasses'],
      ['Milica Petrović', 'Public areas', 'she pale chestnut waves'],
    ]),
    ...group('Kitchen', [
      ['Marco Benedetti', 'Head chef', 'he olive grey side moustache'],
      ['Priya Raman', 'Chef de partie', 'she dark black tail earrings'],
      ['Oskar Lund', 'Commis chef', 'he pale red curls freckles'],
      ['Joy Mwangi', 'Pastry chef', 'she deep black afro'],
    ]),
    ...group('Restaurant and bar', [
      ['Camille Laurent', 'Restaurant manager', 'she fair brown fringe earrings waistcoat'],
      ['Mateo Ruiz', 'Bartender', 'he tan black curls beard waistcoat'],
      ['Aisling Byrne', 'Waiter', 'she pale red waves freckles waistcoat'],
      ['Emre Yıldız', 'Waiter', 'he olive black side waistcoat'],
    ]),
    ...group('Technical service', [
      ['Huw Pritchard', 'Caretaker', 'he pale white bald beard spectacles'],
      ['Nikos Vasiliou', 'Technician', 'he olive brown short beard'],
    ]),
    ...group('Outside companies', [
      ['Hazel Whitcombe', 'Florist', 'she fair chestnut plaits freckles'],
      ['Dawit Tesfaye', 'Window cleaner', 'he dark black curls'],
    ]),
  ],
  [
    ...group('Direktion', [
      ['Maximiliane-Charlotte Oberhuber-Reitinger', 'Stellvertretende Direktion', 'she pale blond bun glasses'],
      ['Cem Aydın', 'Verkaufsleitung', 'he olive black short stubble'],
    ]),
    ...group('Empfang', [
      ['Lena Hartwig', 'Rezeption', 'she fair blond long'],
      ['Minh Tran', 'Rezeption', 'he fair black side glasses'],
      ['Beatriz Moura', 'Rezeption', 'she tan brown waves'],
    ]),
    ...group('Etage', [
      ['Halina Kowalczyk', 'Hausdame', 'she pale grey bob'],
      ['Zeynep Kaplan', 'Zimmerreinigung', 'she olive black rose'],
      ['Olena Bondar', 'Zimmerreinigung', 'she pale brown plaits'],
      ['Selam Gebre', 'Zimmerreinigung', 'she dark black afro earrings'],
      ['Mirela Dragan', 'Zimmerreinigung', 'she fair chestnut tail'],
      ['Anh Pham', 'Zimmerreinigung', 'she fair black fringe'],
      ['Tariq Aziz', 'Zimmerreinigung', 'he olive black short beard'],
    ]),
    ...group('Küche', [
      ['Bartholomäus Stadler', 'Küchenchef', 'he fair brown bald moustache'],
      ['Rania Khoury', 'Köchin', 'she olive black waves'],
      ['Luca Ferri', 'Jungkoch', 'he fair brown curls'],
      ['Goran Babić', 'Spülküche', 'he fair grey cropped stubble', 6],
    ]),
    ...group('Restaurant', [
      ['Sophie Vogt', 'Restaurantleitung', 'she fair red bob waistcoat'],
      ['Arjun Mehta', 'Service', 'he dark black side beard waistcoat'],
      ['Noémie Girard', 'Service', 'she fair black bob earrings waistcoat'],
    ]),
    ...group('Technik', [
      ['Jürgen Großschädl', 'Haustechnik', 'he pale grey short moustache spectacles'],
      ['Fiete Harms', 'Haustechnik', 'he pale blond curls'],
    ]),
    ...group('Fremdfirmen', [['Danuta Wilk', 'Gebäudereinigung', 'she pale chestnut bun']]),
  ],
  [
    ...group('Finance', [
      ['Margaret Thornbury', 'Financial controller', 'she pale white waves spectacles earrings'],
      ['Anders Kjeldsen', 'Accountant', 'he pale blond bald beard'],
      ['Wei Ling Tan', 'Accountant', 'she fair black bun glasses'],
    ]),
    ...group('People', [
      ['Robin Castellan', 'Recruiter', 'they fair chestnut curls glasses'],
      ['Nadia El-Sayed', 'Training manager', 'she tan black green'],
      ['Pavel Horák', 'Payroll', 'he pale brown side', 12],
    ]),
    ...group('Purchasing', [
      ['Ifeoma Nwosu', 'Buyer', 'she deep black curls earrings'],
      ['Stefan Brandl', 'Buyer', 'he fair brown short spectacles'],
    ]),
  ],
]
