/** What an hour of work costs, and what is put on top of it. */
export const LABOR_RATES = [
  { id: 31, name: 'Building Engineer', cost: 68, defaultMarkup: 41 },
  { id: 32, name: 'Building Engineer, After Hours', cost: 102, defaultMarkup: 42 },
  { id: 33, name: 'Electrician', cost: 85, defaultMarkup: 41 },
  { id: 34, name: 'Porter', cost: 39.5, defaultMarkup: 0 },
];

export const LABOR_MARKUPS = [
  { id: 42, name: 'Overtime 25%' },
  { id: 41, name: 'Administration 10%' },
];
