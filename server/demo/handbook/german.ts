/*
 * Supplies the German part of the demo handbook as plain data: rules that list groups, and
 * thirteen articles with HTML text. Nothing is computed or stored here. Entries carry no IDs; they
 * point to categories, people, groups and other articles by their names, so a renamed string has
 * to be changed wherever it is repeated. Ages are relative, in days, so no calendar dates have to
 * be kept up to date.
 */
import type { DemoArticle, DemoRules } from './demoArticle.ts'

/**
 * Each key has a list of groups for editing or for approving; no entry here sets both. Etage lists
 * two groups for editing, Personal lists Direktion alone, and Sicherheit sets approval without
 * naming editors. Etage occurs in two roles, as a key and as a group. The groups Etage and
 * Direktion are spelled like the departments of Hotel am Park in hotels.ts, so keep both places
 * equal when you rename one. None of the three keys is itself the category of an article in the
 * list below.
 */
export const germanRules: DemoRules = {
  Etage: { edit: ['Etage', 'Direktion'] },
  Sicherheit: { approve: ['Direktion'] },
  Personal: { edit: ['Direktion'] },
}

/**
 * The larger daysAgo is, the older the text. In the first article the former version is 420 days
 * old and the current one 35, so a former entry needs the larger number. In the second article it
 * is the other way round: next is 2 days old and follows a text of 120 days. The article Allergens
 * names its original by title, so the title Allergene must stay the same in both places. It stands
 * after its original and is younger, 40 days against 44. Several tags share one string, separated
 * by commas without spaces.
 */
export const germanArticles: DemoArticle[] = [
  {
    category: 'Brandmeldeanlage',
    title: 'Die Brandmeldeanlage piept',
    by: 'Jürgen',
    daysAgo: 35,
    tags: 'Brandschutz,Nacht',
    reviewInterval: 180,
    text: `<p>Die Anlage hängt im Büro hinter dem Empfang, der Schlüssel im Kasten daneben.</p>
<ol><li>Etage und Zimmer ablesen.</li><li>Zu zweit nachsehen, nie allein in den Rauch.</li><li>Feuer oder Rauch: Hausalarm drücken, 112 anrufen.</li><li>Nichts zu sehen: Summer abstellen und mich anrufen. Nicht zurücksetzen.</li></ol>
<p>Kurze Töne bedeuten eine Störung. Die hat meist Zeit bis zum Morgen.</p>`,
    former: [
      {
        by: 'Jürgen',
        daysAgo: 420,
        text: `<p>Die Anlage hängt im Büro hinter dem Empfang.</p>
<ol><li>Etage und Zimmer ablesen.</li><li>Nachsehen.</li><li>Feuer: 112 anrufen.</li><li>Nichts zu sehen: zurücksetzen.</li></ol>`,
      },
    ],
  },
  {
    category: 'Brandschutz',
    title: 'Wenn alle das Haus verlassen müssen',
    by: 'Fiete',
    daysAgo: 120,
    tags: 'Brandschutz',
    text: `<ul><li>Beim Dauerton gehen alle, auch bei einer Übung.</li><li>An jede Tür klopfen und sie schließen.</li><li>Der Empfang nimmt die Gästeliste mit.</li><li>Treffpunkt ist der Brunnen im Park.</li></ul>`,
    next: {
      by: 'Jürgen',
      daysAgo: 2,
      comments: 'Der Brunnen ist eingezäunt',
      text: `<ul><li>Beim Dauerton gehen alle, auch bei einer Übung.</li><li>An jede Tür klopfen und sie schließen.</li><li>Der Empfang nimmt die Gästeliste und die Warnwesten mit.</li><li>Treffpunkt ist der Spielplatz im Park.</li></ul>`,
    },
  },
  {
    category: 'Empfang',
    title: 'Fundsachen',
    by: 'Lena',
    daysAgo: 18,
    text: `<p>Wir bewahren alles sechs Monate auf. Ausweise gehen nach drei Tagen an das Fundbüro.</p>
<ol><li>In eine Tüte, mit Zimmer und Datum.</li><li>In der App unter <b>Fundsachen</b> eintragen, mit Foto.</li><li>Wertsachen in den Tresor, alles andere in den Schrank im Gepäckraum.</li></ol>
<p>Wir rufen niemanden von uns aus an. Nicht jeder hat zu Hause erzählt, wo er war.</p>`,
  },
  {
    category: 'Check-in',
    title: 'Späte Anreise in der Nacht',
    by: 'Minh',
    daysAgo: 70,
    tags: 'Nacht',
    text: `<p>Ab 23 Uhr ist die Tür zu. Wer klingelt, nennt erst den Namen.</p>
<ul><li>Die Karten der späten Gäste liegen alphabetisch im zweiten Fach.</li><li>Der Meldeschein hat bis zum Frühstück Zeit.</li><li>Ohne Buchung wird vorher bezahlt.</li></ul>`,
  },
  {
    category: 'Gruppen',
    title: 'Ein Reisebus kommt an',
    by: 'Lena',
    daysAgo: 85,
    text: `<ol><li>Am Tag vorher die Zimmerliste anfordern.</li><li>Karten in Umschläge, drei davon an einer Tür prüfen.</li><li>Eine Person geht zum Bus, eine öffnet den Gepäckraum.</li></ol><p>Der Bus darf im Hof stehen, wenn Fiete es weiß.</p>`,
  },
  {
    category: 'Zimmer',
    title: 'Grundreinigung eines Zimmers',
    by: 'Halina',
    daysAgo: 30,
    reviewInterval: 365,
    text: `<p>Jedes Zimmer ist zweimal im Jahr dran, zu zweit in drei Stunden.</p>
<ol><li>Vorhänge in die Wäscherei.</li><li>Bett und Schrank abrücken, dahinter saugen.</li><li>Matratze wenden.</li><li>Wände und Türen von unten nach oben.</li><li>Filter der Klimaanlage.</li><li>Zum Schluss der Teppich. Bis er trocken ist, bleibt das Zimmer gesperrt.</li></ol>`,
  },
  {
    category: 'Zimmer',
    title: 'Minibar auffüllen',
    by: 'Halina',
    daysAgo: 22,
    tags: 'Minibar',
    text: '<p>Erst zählen, dann putzen. Was fehlt, kommt sofort in die App, damit es auf der Rechnung steht. Was bald abläuft, steht vorn.</p>',
  },
  {
    category: 'Reinigungsmittel',
    title: 'Welches Mittel wofür',
    by: 'Halina',
    daysAgo: 160,
    text: `<table><tbody><tr><th>Mittel</th><th>Für</th><th>Auf 5 Liter</th></tr><tr><td>Grün</td><td>Böden</td><td>20 ml</td></tr><tr><td>Rot</td><td>WC, Kalk</td><td>50 ml</td></tr><tr><td>Gelb</td><td>Flächen</td><td>15 ml</td></tr></tbody></table><p><b>Rot nie mit Chlor mischen.</b> Handschuhe tragen.</p>`,
  },
  {
    category: 'Gastronomie',
    title: 'Allergene',
    by: 'Bartholomäus',
    daysAgo: 44,
    tags: 'Küche',
    reviewInterval: 30,
    text: `<p>Nie raten. „Ich frage in der Küche“ ist immer richtig.</p><ul><li>An jedem Tisch fragen.</li><li>Auf dem Bon groß schreiben und am Pass ansagen.</li><li>Der Ordner mit allen Gerichten liegt am Pass.</li></ul>`,
  },
  {
    category: 'Gastronomie',
    title: 'Allergens',
    by: 'Arjun',
    daysAgo: 40,
    tags: 'kitchen',
    translates: { title: 'Allergene', lang: 'en_US.utf8.stavora' },
    text: `<p>Never guess. “I’ll ask the kitchen” is always right.</p><ul><li>Ask at every table.</li><li>Write it on the order in capital letters, and say it at the pass.</li><li>The folder with all dishes lies at the pass.</li></ul>`,
  },
  {
    category: 'Temperaturen',
    title: 'Kühlschränke messen',
    by: 'Rania',
    daysAgo: 52,
    text: '<p>Um 7 und um 15 Uhr. Fisch höchstens 2 °C, Fleisch und Milch 5 °C, Tiefkühlung −18 °C. Was länger als zwei Stunden über 8 °C lag, kommt weg.</p>',
  },
  {
    category: 'Schließanlage',
    title: 'Eine Generalkarte ist weg',
    by: 'Jürgen',
    daysAgo: 100,
    tags: 'Sicherheit',
    text: '<p>Sofort dem Empfang sagen, nicht erst nach der Schicht. Die Karte ist in einer Minute gesperrt, und niemand ist böse.</p>',
  },
  {
    category: 'Krankheit',
    title: 'Krankmeldung',
    by: 'Maximiliane-Charlotte',
    daysAgo: 210,
    text: '<p>Bitte spätestens zwei Stunden vor Beginn anrufen. Ab dem vierten Tag brauchen wir eine Bescheinigung. Wer in der Küche arbeitet, bleibt nach Durchfall noch 48 Stunden zu Hause.</p>',
  },
]
