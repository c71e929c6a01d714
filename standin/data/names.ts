/** Names to make people, companies and addresses of. */

export const ORGANIZATION = 'Northbank Property Group';

/**
 * Trimming has to come before the split: the text starts and ends with a line break, which would
 * otherwise add an empty name at both ends. The split is at any white space, so a first name of
 * two words would become two entries. A seeded pick goes by position, so adding, removing or
 * reordering names changes which people come out of the same seed.
 */
export const FIRST_NAMES = `
  Aaron Alicia Andre Anita Beth Brian Carla Carlos Chloe Curtis Dana Darnell Denise Derek Diane
  Elena Eric Fatima Felix Gloria Grant Hannah Hector Holly Ian Irene Jamal Janet Jorge Joyce Karen
  Keith Latoya Leah Luis Marcus Maria Megan Miguel Nadia Naomi Nathan Olivia Omar Patrick Paula
  Priya Rachel Ramon Renee Roy Ruth Samir Sandra Sean Simone Tara Theo Tina Victor Wendy Yusuf
`
  .trim()
  .split(/\s+/);

/**
 * Drawn separately from the first name, so two people can get the same full name, and "Grant",
 * which is in both lists, can even meet itself.
 */
export const LAST_NAMES = `
  Abbott Alvarez Banerjee Barnes Becker Bennett Boyd Brandt Burke Castillo Chambers Chen Coleman
  Costa Daniels Delgado Doyle Ellison Farrell Fischer Flores Foster Gallagher Garner Grant Haddad
  Hale Hollis Howell Ibarra Jensen Kaur Keller Khan Lindgren Lowell Marsh Mbeki Mercer Meyer Moreno
  Nakamura Novak Okafor Ortega Parrish Patel Pratt Quinn Ramsey Reyes Rhodes Santos Schultz Shaw
  Sutton Tanaka Thorne Vargas Walsh Whitaker Yates Young Zimmer
`
  .trim()
  .split(/\s+/);

/**
 * Many kinds contain a space, such as "Eye Care", so splitting at white space as for the names
 * above would break them apart.
 */
export const COMPANY_KINDS = [
  'Accounting',
  'Architects',
  'Capital Partners',
  'Consulting',
  'Dental',
  'Design Studio',
  'Engineering',
  'Eye Care',
  'Financial',
  'Insurance Agency',
  'Labs',
  'Law Group',
  'Logistics',
  'Media',
  'Pediatrics',
  'Physical Therapy',
  'Realty',
  'Recruiting',
  'Software',
  'Travel',
  'Wealth Management',
];

/** The first buildings have names; the later ones go by their address, as many do. */
export const BUILDING_NAMES = [
  'Harborview Tower',
  'One Commerce Plaza',
  'Riverside Medical Pavilion',
  'Granite Exchange Building',
  'Westgate Corporate Center',
  'The Foundry Lofts & Offices',
  'Civic Square North',
  'Parkline Business Campus',
  'Lakeshore Galleria',
  'Union Station Annex',
  'Summit Ridge Tech Park',
  'Old Mill Office Commons',
];

/**
 * Without house numbers, which have to be added for a full address.
 */
export const STREETS = [
  'Alder Street',
  'Belmont Avenue',
  'Canal Street',
  'Commerce Drive',
  'Division Street',
  'Eastlake Avenue',
  'Fremont Street',
  'Harbor Boulevard',
  'Jefferson Street',
  'Larkin Street',
  'Market Street',
  'Mill Pond Road',
  'Northgate Parkway',
  'Orchard Lane',
  'Pioneer Way',
  'Quarry Road',
  'Riverside Drive',
  'Second Avenue',
  'Terminal Road',
  'Union Street',
  'Washington Street',
  'Yamhill Street',
];

/**
 * City, state and zip belong together, so take an entry as a whole: Vancouver is the one in WA.
 * The zip is text, not a number to calculate with.
 */
export const CITIES = [
  { city: 'Portland', state: 'OR', zip: '97204' },
  { city: 'Beaverton', state: 'OR', zip: '97005' },
  { city: 'Lake Oswego', state: 'OR', zip: '97034' },
  { city: 'Vancouver', state: 'WA', zip: '98660' },
  { city: 'Tigard', state: 'OR', zip: '97223' },
];

/**
 * The position decides the id that makePeople gives a vendor: the first becomes 7800, the last
 * 7807. The vendor's log-in there repeats "Northwest Mechanical" literally, so renaming it here
 * alone would separate that person from the company.
 */
export const VENDORS = [
  'Cascade Elevator Service',
  'Northwest Mechanical',
  'Bright Path Janitorial',
  'Keystone Lock & Door',
  'Evergreen Landscaping',
  'Sentry Fire Protection',
  'Clearline Plumbing',
  'Voltage Electric',
];
