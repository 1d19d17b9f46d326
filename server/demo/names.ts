import type { Random } from './random.ts'

export interface PersonName {
  givenName: string
  surName: string
  gender: 'female' | 'male'
}

const givenNames = {
  female:
    'Aisha Alice Amara Anna Beatriz Camille Carmen Chiara Dilara Elif Emilia Fatou Freya Grace Hanna Ines Ingrid Jana Julia Katarzyna Lan Leila Lucía Magdalena Mei Mila Nadia Noor Olena Priya Rosa Sofia Teresa Yasmin Yuki Zoë',
  male: 'Ahmed Alejandro Amir Arjun Ben Carlos Dawid Diego Emre Enzo Erik Felix Hassan Hiroshi Ibrahim Ivan Jakub Jamal João Jonas Karim Kofi Lars Luca Marek Mateo Minh Nikos Noah Oliver Omar Paul Rafael Stefan Tomás William',
}
const surNames =
  'Abbas Adeyemi Almeida Andersson Bauer Becker Bianchi Brown Cohen Costa Demir Dubois Eriksen Evans Fernández Fischer Fontana García Haddad Hansen Hoffmann Horvat Hughes Ivanova Jansen Johnson Kaya Keller Khan Kim Kovács Kowalski Lehmann Lindqvist Lopez Mensah Meyer Moreau Müller Nakamura Nguyen Novák Nowak O’Brien Okafor Öztürk Papadopoulos Patel Pereira Petrov Popescu Rahman Ricci Rossi Sánchez Schäfer Schmidt Silva Singh Smith Sørensen Suzuki Taylor Tran Virtanen Wagner Walker Weber Williams Wójcik Yilmaz Zhang Zimmermann'.split(
    ' ',
  )

/** Returns a random name for a generated colleague. */
export function randomName(random: Random): PersonName {
  const gender = random.pick(['female', 'male'] as const)
  return { givenName: random.pick(givenNames[gender].split(' ')), surName: random.pick(surNames), gender }
}
