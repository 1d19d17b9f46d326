import type { DemoArticle, DemoRules } from './demoArticle.ts'

export const englishRules: DemoRules = {
  'Reservation system': { read: ['Reception', 'Management'] },
  Housekeeping: { edit: ['Housekeeping', 'Management'] },
  Safety: { approve: ['Management'] },
  Fire: { approve: ['Karim', 'Amara', 'Tomás'], approveCount: 2 },
  Staff: { edit: ['Management'] },
}

export const englishArticles: DemoArticle[] = [
  {
    category: 'Fire alarm system',
    title: 'The fire panel beeps: what to do',
    by: 'Karim',
    daysAgo: 20,
    tags: 'fire,night',
    reviewInterval: 180,
    text: `<p>The panel hangs behind the reception desk. Its key is in the small red box next to it.</p>
<h3>One long tone: alarm</h3>
<ol><li>Read the floor and the room on the display.</li><li>Send one person to look. Nobody goes alone into smoke.</li><li>If there is fire or smoke, press <b>Evacuate</b> and call 999.</li><li>If there is none, press <b>Silence</b>, then call me. Don’t press <b>Reset</b> before the detector is clean.</li></ol>
<h3>Short beeps: a fault</h3>
<p>Press <b>Accept</b> and note what the display says. Most often a battery is low, and that can wait until the morning.</p>
<p>After three minutes without an answer the panel calls the fire brigade by itself.</p>`,
    former: [
      {
        by: 'Huw',
        daysAgo: 610,
        text: `<p>The panel hangs behind the reception desk.</p>
<ol><li>Read the floor and the room on the display.</li><li>Go and look.</li><li>If there is fire, press <b>Evacuate</b> and call 999.</li><li>If there is none, press <b>Silence</b>, then <b>Reset</b>.</li></ol>`,
      },
      {
        by: 'Karim',
        daysAgo: 240,
        comments: 'New panel: it calls the fire brigade by itself',
        text: `<p>The panel hangs behind the reception desk. Its key is in the small red box next to it.</p>
<ol><li>Read the floor and the room on the display.</li><li>Send one person to look.</li><li>If there is fire or smoke, press <b>Evacuate</b> and call 999.</li><li>If there is none, press <b>Silence</b>, then call me.</li></ol>
<p>After five minutes without an answer the panel calls the fire brigade by itself.</p>`,
      },
    ],
  },
  {
    category: 'Fire',
    title: 'Leaving the house in an emergency',
    by: 'Karim',
    daysAgo: 150,
    tags: 'fire',
    files: ['Fire drill.pdf'],
    reviewInterval: 365,
    text: `<p>When the bell rings without a break, everybody leaves. Nobody asks first whether it is a drill.</p>
<ul><li>Floors 1 to 4 take the north stairs, floors 5 and 6 the south stairs.</li><li>Knock on every door as you go, and close it behind you.</li><li>The lifts stay where they are.</li><li>Reception takes the list of guests and the yellow vests along.</li></ul>
<p>We meet at the car park, below the big lamp.</p>`,
    next: {
      by: 'Nikos',
      daysAgo: 1,
      comments: 'The car park is dug up until spring',
      text: `<p>When the bell rings without a break, everybody leaves. Nobody asks first whether it is a drill.</p>
<ul><li>Floors 1 to 4 take the north stairs, floors 5 and 6 the south stairs.</li><li>Knock on every door as you go, and close it behind you.</li><li>The lifts stay where they are.</li><li>Reception takes the list of guests, the yellow vests and the loudhailer along.</li></ul>
<p>We meet on the promenade, at the bus stop.</p>`,
    },
  },
  {
    category: 'First aid',
    title: 'First aid boxes and the defibrillator',
    by: 'Amara',
    daysAgo: 90,
    tags: 'emergency',
    text: `<p>In an emergency call 999 first, then reception (dial 0).</p>
<table><tbody><tr><th>What</th><th>Where</th></tr><tr><td>Defibrillator</td><td>Lobby, right of the lifts</td></tr><tr><td>First aid box</td><td>Reception, kitchen, pool, workshop, linen room on floor 3</td></tr><tr><td>Burn gel</td><td>Kitchen, next to the phone</td></tr><tr><td>Eye wash</td><td>Store for cleaning products</td></tr></tbody></table>
<p>Whoever takes something out writes it on the list in the lid. Huw refills the boxes on the first Monday of the month.</p>`,
    next: {
      by: 'Aisling',
      daysAgo: 5,
      text: '<p>In an emergency call reception (dial 0). They know what to do.</p><p>The boxes are in the kitchen and at the pool.</p>',
      declined: {
        by: 'Amara',
        text: '<p>Please keep the table: new colleagues need it. And 999 comes first, always.</p>',
      },
    },
  },
  {
    category: 'Front office',
    title: 'Lost property',
    by: 'Maya',
    daysAgo: 12,
    tags: 'lost and found',
    text: `<p>Whatever a guest leaves behind, we keep for six months. Passports and bank cards go to the police after three days.</p>
<ol><li>Put it into a bag, with the room number and the date.</li><li>Enter it under <b>Lost and found</b>, with a picture.</li><li>Valuables go into the safe, all else into the cupboard behind reception.</li></ol>
<p>We don’t call guests because of what we have found: not everybody has told at home where she was. When somebody asks, we send it by post. The guest pays, except when it is a soft toy.</p>`,
    former: [
      {
        by: 'Edith',
        daysAgo: 700,
        text: '<p>Whatever a guest leaves behind, we keep for a year in the cupboard behind reception. Write it into the green book.</p>',
      },
      {
        by: 'Maya',
        daysAgo: 130,
        comments: 'The green book is full, and stays closed',
        text: `<p>Whatever a guest leaves behind, we keep for a year.</p>
<ol><li>Put it into a bag, with the room number and the date.</li><li>Enter it under <b>Lost and found</b>, with a picture.</li><li>Valuables go into the safe, all else into the cupboard behind reception.</li></ol>`,
      },
    ],
  },
  {
    category: 'Check-in',
    title: 'Check-in late at night',
    by: 'Samuel',
    daysAgo: 45,
    tags: 'night',
    text: `<p>From 23:00 on the front door is locked. Guests ring, and you see them on the small screen.</p>
<ul><li>Ask for the name before you open.</li><li>The key cards of all late arrivals lie in the drawer, in the order of their names.</li><li>Passport and signature can wait until breakfast. A tired guest wants a bed.</li><li>A cold supper stands in the fridge of the bar if somebody has ordered one.</li></ul>
<p>Somebody without a booking pays before she gets a card. If you don’t feel safe, don’t open, and call the security company: the number is on the phone.</p>`,
  },
  {
    category: 'Groups',
    title: 'When a coach arrives',
    by: 'Diego',
    daysAgo: 60,
    text: `<p>Forty people want their rooms at once. That works if all is ready before they come.</p>
<ol><li>The day before: ask for the list of rooms, and who shares with whom.</li><li>Two hours before: cards in envelopes, in the order of the list. Check three of them at a door.</li><li>On arrival: one of us meets the guide at the coach, a second one opens the luggage room.</li><li>Afterwards: call the guide, and ask whether everybody has a bed.</li></ol>
<p>The coach may stand in front of the house for 15 minutes. Then it parks behind the swimming hall.</p>`,
  },
  {
    category: 'Children',
    title: 'Cots, high chairs and other things for families',
    by: 'Yuki',
    daysAgo: 33,
    text: `<table><tbody><tr><th>What</th><th>How many</th><th>Where</th></tr><tr><td>Baby cot</td><td>8</td><td>Linen room, floor 2</td></tr><tr><td>High chair</td><td>12</td><td>Restaurant</td></tr><tr><td>Bottle warmer</td><td>4</td><td>Reception</td></tr><tr><td>Baby monitor</td><td>3</td><td>Reception, please charge</td></tr></tbody></table>
<p>Cots never stand below a window or next to a radiator. Children under six sleep for free in their parents’ room.</p>`,
  },
  {
    category: 'Check-out',
    title: 'Leaving later: what we say and what it costs',
    by: 'Maya',
    daysAgo: 75,
    reviewInterval: 90,
    text: `<table><tbody><tr><th>Until</th><th>Price</th></tr><tr><td>12:00</td><td>free, if the room isn’t needed</td></tr><tr><td>14:00</td><td>£20</td></tr><tr><td>18:00</td><td>half a night</td></tr></tbody></table>
<p>Ask housekeeping before you say yes. On Saturdays in summer the answer is a friendly no, with a place for the luggage and a shower at the pool.</p>`,
  },
  {
    category: 'Reservation system',
    title: 'The reservation system is down',
    by: 'Maya',
    daysAgo: 200,
    tags: 'computer',
    reviewInterval: 180,
    text: `<p>Stay calm: every two hours the list of arrivals and departures is printed in the back office.</p>
<ol><li>Take the newest list. Work with a pencil.</li><li>Write new bookings on the yellow forms in the second drawer.</li><li>Key cards can be made without the system: choose <b>Manual</b> at the encoder.</li><li>Call the hotline. Our customer number is on the monitor.</li></ol>
<p>When it works again, one person enters the forms, and a second one reads them out.</p>`,
  },
  {
    category: 'Complaints',
    title: 'A guest is unhappy',
    by: 'Amara',
    daysAgo: 110,
    text: `<p>Listen to the end. Say thank you. Say what you will do, and until when. Then do it.</p>
<ul><li>You may spend up to £50 on your own to make things good: a drink, a breakfast, a taxi.</li><li>Another room is always a good answer.</li><li>Write it into the handover, so that nobody has to tell it twice.</li></ul>
<p>If somebody shouts or threatens you, you may leave. Call me, at any hour.</p>`,
  },
  {
    category: 'Guest rooms',
    title: 'Deep cleaning of a guest room',
    by: 'Rosa',
    daysAgo: 25,
    tags: 'cleaning',
    reviewInterval: 365,
    text: `<p>Every room has its turn twice a year. Two of us need three hours.</p>
<ol><li>Take down the curtains, and send them to the laundry with the room number.</li><li>Pull the bed and the wardrobe away from the wall. Vacuum behind them.</li><li>Turn the mattress: the label says which way.</li><li>Wash walls and doors from the bottom to the top, so that nothing runs over dry paint.</li><li>Clean the filter of the air conditioning, and the vent in the bathroom.</li><li>Shampoo the carpet last. The room stays out of order until it is dry, for a day at least.</li></ol>
<p>Tell the technicians what is broken before you begin: they come while the room is empty.</p>`,
    former: [
      {
        by: 'Teresa',
        daysAgo: 400,
        text: `<p>Every room has its turn once a year.</p>
<ol><li>Take down the curtains.</li><li>Vacuum behind the bed and the wardrobe.</li><li>Wash walls and doors.</li><li>Shampoo the carpet.</li></ol>`,
      },
    ],
  },
  {
    category: 'Guest rooms',
    title: 'Minibar: count, refill, write down',
    by: 'Rosa',
    daysAgo: 8,
    tags: 'minibar',
    text: `<ul><li>Count before you clean. What is missing goes into the app at once, so that reception has it at check-out.</li><li>Refill from the back to the front. What ends first stands in front.</li><li>An opened bottle counts, also when it is full of water. It happens.</li><li>Nuts and chocolate go two months before their date, and into our break room.</li></ul>
<p>A guest says that she took nothing? Believe her, and take it off the bill.</p>`,
  },
  {
    category: 'Bathrooms',
    title: 'A bathroom in ten steps',
    by: 'Teresa',
    daysAgo: 55,
    tags: 'cleaning',
    text: `<ol><li>Open the window or switch the fan on.</li><li>Take out towels and rubbish.</li><li>Spray toilet, basin and shower, and let it work for five minutes.</li><li>Meanwhile make the bed.</li><li>Mirror: the blue cloth.</li><li>Basin and shower: the yellow cloth.</li><li>Toilet: the red cloth, and it never leaves the toilet.</li><li>Dry all that shines.</li><li>Towels, soap, paper.</li><li>The floor, on your way out. Look back once from the door.</li></ol>`,
  },
  {
    category: 'Bathrooms',
    title: 'Un baño en diez pasos',
    by: 'Rosa',
    daysAgo: 50,
    tags: 'limpieza',
    translates: { title: 'A bathroom in ten steps', lang: 'es_ES.utf8.stavora' },
    text: `<ol><li>Abre la ventana o enciende el ventilador.</li><li>Saca las toallas y la basura.</li><li>Rocía el inodoro, el lavabo y la ducha, y deja actuar cinco minutos.</li><li>Mientras tanto, haz la cama.</li><li>Espejo: el paño azul.</li><li>Lavabo y ducha: el paño amarillo.</li><li>Inodoro: el paño rojo, que nunca sale de ahí.</li><li>Seca todo lo que brilla.</li><li>Toallas, jabón, papel.</li><li>El suelo, al salir. Mira atrás una vez desde la puerta.</li></ol>`,
  },
  {
    category: 'Products and dosing',
    title: 'Which product for what, and how much of it',
    by: 'Teresa',
    daysAgo: 140,
    tags: 'cleaning,safety',
    text: `<table><tbody><tr><th>Product</th><th>For</th><th>In 5 litres of water</th></tr><tr><td>Green</td><td>Floors</td><td>20 ml</td></tr><tr><td>Blue</td><td>Glass</td><td>as it is</td></tr><tr><td>Red</td><td>Toilets, lime</td><td>50 ml</td></tr><tr><td>Yellow</td><td>Surfaces</td><td>15 ml</td></tr></tbody></table>
<p><b>Never mix red with anything that has chlorine in it.</b> Wear gloves. If something gets into your eyes, rinse them for ten minutes and call for help.</p>`,
  },
  {
    category: 'Food and beverage',
    title: 'Allergens: what we ask, what we say',
    by: 'Marco',
    daysAgo: 15,
    tags: 'allergens,kitchen',
    reviewInterval: 90,
    text: `<p>Never guess. “I’ll ask the kitchen” is always the right answer.</p>
<ol><li>Ask every table whether somebody can’t eat something.</li><li>Write it on the order in capital letters, and say it at the pass.</li><li>The kitchen uses the purple boards and knives, and brings this plate by itself.</li></ol>
<p>The folder with all dishes and the fourteen allergens lies at the pass. Whoever changes a recipe changes the folder.</p>
<p>Somebody’s lips swell, or she can’t breathe: call 999, say “anaphylaxis”, ask the guest for her pen.</p>`,
    former: [
      {
        by: 'Marco',
        daysAgo: 320,
        text: `<p>Never guess. Ask the kitchen.</p>
<p>The folder with all dishes and the fourteen allergens lies in my office.</p>`,
      },
    ],
  },
  {
    category: 'Breakfast',
    title: 'How the breakfast buffet stands',
    by: 'Camille',
    daysAgo: 28,
    files: ['Breakfast, where things stand.pdf'],
    text: `<p>Open at 6:30, at weekends at 7:00. Everything stands ten minutes earlier.</p>
<ul><li>Fill up before it is empty: half is the sign.</li><li>Milk and cheese change after two hours, whatever they look like.</li><li>Free of gluten stands by itself, with a toaster of its own.</li></ul>
<p>What is left at 10:30 goes to our canteen. Eggs don’t.</p>`,
  },
  {
    category: 'Temperatures',
    title: 'Fridges, freezers and hot dishes',
    by: 'Priya',
    daysAgo: 65,
    tags: 'kitchen,hygiene',
    text: `<table><tbody><tr><th>Where</th><th>At most</th><th>At least</th></tr><tr><td>Fish</td><td>2 °C</td><td></td></tr><tr><td>Meat, milk</td><td>5 °C</td><td></td></tr><tr><td>Freezer</td><td>−18 °C</td><td></td></tr><tr><td>Hot dishes</td><td></td><td>65 °C</td></tr></tbody></table>
<p>Measure at 7:00 and at 15:00. Is a fridge too warm, move the food first and call the technicians then. What was above 8 °C for longer than two hours goes into the bin.</p>`,
  },
  {
    category: 'Food and beverage',
    title: 'A wedding, from the offer to the last taxi',
    by: 'Camille',
    daysAgo: 95,
    text: `<ul><li><b>Half a year before:</b> offer, deposit, tasting.</li><li><b>A month before:</b> number of guests, seating, allergies, music until when.</li><li><b>The day before:</b> tables, flowers, microphone. Walk the way of the bride once.</li><li><b>On the day:</b> one of us belongs to the couple alone.</li></ul>
<p>Music in the garden ends at 22:00, in the ballroom at 2:00. The neighbours have my number, and should never need it.</p>`,
  },
  {
    category: 'Keys and locks',
    title: 'Master keys, and cards that are lost',
    by: 'Huw',
    daysAgo: 80,
    tags: 'security',
    text: `<p>There are six master cards. Whoever takes one signs for it, and brings it back before she goes home.</p>
<p>One is lost? Tell reception at once, not at the end of the shift. We lock it within a minute, and nobody is angry.</p>
<p>A guest has lost her card: ask for name and date of birth, then make a new one. The old one stops working at the first use of the new one.</p>`,
  },
  {
    category: 'Heating',
    title: 'No hot water',
    by: 'Nikos',
    daysAgo: 40,
    text: `<ol><li>One room only? Let it run for two minutes. Then write a repair.</li><li>A whole floor? The pump of the riser: the switch is in the linen room, labelled “P” and the floor.</li><li>The whole house? Boiler room, key 14. If a red lamp is on, press the round button once. Only once.</li></ol>
<p>Still cold after 20 minutes: call me. Offer guests a shower at the pool, it has a boiler of its own.</p>`,
  },
  {
    category: 'Data protection',
    title: 'What we tell about guests: nothing',
    by: 'Amara',
    daysAgo: 170,
    tags: 'phone',
    text: `<p>Somebody on the phone asks whether Mrs Miller lives here. We say: “I can’t tell you that. May I take a message, in case?”</p>
<ul><li>No room numbers aloud, also not at breakfast.</li><li>Police come with a paper. Call me before you hand anything out.</li><li>Lists with names go into the shredder, never into the bin.</li></ul>`,
  },
  {
    category: 'House rules',
    title: 'House rules for our guests',
    by: 'Tomás',
    daysAgo: 260,
    text: `<ul><li>Quiet from 22:00 to 7:00.</li><li>Smoking only on the terrace. A smoked room costs £150.</li><li>Dogs are welcome, except in the restaurant and at the pool. They get a bowl and a blanket.</li><li>Candles stay at home.</li></ul>`,
  },
  {
    category: 'Illness',
    title: 'You are ill',
    by: 'Tomás',
    daysAgo: 190,
    text: `<p>Stay in bed. Call the one who plans your shift, as early as you can, and at the latest two hours before you begin.</p>
<p>After seven days we need a note from your doctor. In the kitchen you stay at home for 48 hours after the last upset stomach, also when you feel well.</p>`,
  },
  {
    category: 'Uniform',
    title: 'What we wear, and who washes it',
    by: 'Tomás',
    daysAgo: 300,
    text: `<p>You get three sets from Ionuț in the linen room. Put them into the blue bag in the evening, and they hang in your locker two days later.</p>
<p>Shoes are yours: closed, black, with soles that don’t slip. We pay £60 for them, once a year.</p>`,
  },
]
