/** Says in words what a logged request was for. One that has no label is shown by its address. */
import { subjectOf } from '../../core/queue/subject.ts';
import type { LoggedRequest } from '../../core/requests/request-log.ts';
import { sayChange } from '../../kit/say-change.ts';

type Parameters = Readonly<Record<string, string>>;

/** What a parameter must be: a value, or present (true), or absent (false). */
type Conditions = Readonly<Record<string, string | boolean>>;

/** The first line that fits gives the label; `{name}` is the parameter's value. */
const LABELS: readonly (readonly [subTT: string, conditions: Conditions, label: string])[] = [
  ['QuickSizes', {}, 'Get WO Quick Sizes'],
  ['WOList', { sr: '1' }, 'Check server availability'],
  ['WOList', { sr: true }, 'Download Work Order #{sr}'],
  ['WOList', { extMappingJSON: true }, 'Download Work Order #{sr}'],
  ['WOList', { qt: false, ids_only: '1' }, 'Download My Work Orders metadata '],
  ['WOList', { qt: 'qtua', ids_only: '1' }, 'Download Unassigned Work Orders metadata '],
  ['WOList', { qt: 'qtbb', ids_only: '1' }, 'Download Work Orders by Building metadata '],
  ['WOList', { qt: 'qtbt', ids_only: '1' }, 'Download Work Orders by Tenant metadata '],
  ['WOList', { qt: 'qtbi', ids_only: '1' }, 'Download Work Orders by Issue Type metadata '],
  ['WOList', { qt: 'qtba', ids_only: '1' }, 'Download Work Orders by Assignee metadata '],
  ['GetImpairment', {}, 'Download Impairments'],
  ['GetImpairmentType', {}, 'Download Impairments Types'],
  ['getImpairmentTypes', {}, 'Download Impairments Types with Groups'],
  ['GetEquipmentByBuildingId', {}, 'Download Equipment for Building #{id_site}'],
  ['GetEquipmentListByAdvancedSearch', {}, 'Search for Equipment'],
  ['SearchEquipmentByQrCode', {}, 'Search for Equipment by QR'],
  ['GetEquipmentHistory', {}, 'Download history for Equipment #{equip_id}'],
  ['getPMTasksByEquipmentId', {}, 'Download PMs for Equipment #{equip_id}'],
  ['GetQrCodesWithEquipmentAndBuildingIds', {}, 'Download QR codes metadata'],
  ['GetQrCodesWithBuildingIds', {}, 'Download Codes association'],
  ['GetPageLayoutList', {}, 'Download UDF layouts'],
  ['GetEquipmentById', {}, 'Download Equipment #{equip_id}'],
  ['', { fsbmt: 'submitCreateMaterial' }, 'Create Material on the fly'],
  ['GetKelmiraData', {}, 'Get Kelmira data'],
  ['GetBuildingList', { ids_only: '1' }, 'Get Buildings Metadata'],
  ['GetBuildingList', { ids_only: false, id_site: true }, 'Download data for Building {id_site}'],
  ['GetBuildingList', { ids_only: false }, 'Download All Buildings data'],
  ['InspectionsList', { iv: true }, 'Download My Inspections list'],
  ['InspectionsList', { sr: true }, 'Download Inspection #{sr}'],
  ['InspectionsList', {}, 'Download All Inspections list'],
  [
    'GetSectionQuestions',
    { sr: true, qsid: true },
    'Download Section #{qsid} for Inspection #{sr}',
  ],
  ['GetSectionQuestions', { sr: true }, 'Download Questions for Inspection #{sr}'],
  ['GetSectionQuestions', {}, 'Download Questions for Inspection'],
  ['GetTenantCenter', { countsOnly: '1' }, 'Download Counts for Tenant Center'],
  ['GetTenantCenter', {}, 'Download Data for Tenant Center'],
  ['IncidentList', { siteIds: true }, 'Download Incidents list'],
  ['IncidentList', {}, 'Download Incident #{sr}'],
  ['TaskList', { QORSrch: 'none' }, 'Download My PM List'],
  ['TaskList', { qt: 'qtc' }, 'Download Critical PM List'],
  ['TaskList', { qt: 'qtopm' }, 'Download Overdue PM List'],
  ['TaskList', { qt: 'qtbb' }, 'Download PM by Building List'],
  ['TaskList', { qt: 'qtba' }, 'Download PM by Assignee List'],
  ['GetBuildingUpdates', {}, 'Check for Buildings updates'],
  ['GetUpdates', {}, 'Check for server updates'],
  ['GetFeedMessages', {}, 'Download My Messages'],
  ['GetMyTasksList', {}, 'Download My Tasks'],
  ['GetTimeCardDataByDate', {}, 'Download Time Cards'],
  ['GetInspectionTemplates', { qrid: true }, 'Download Inspection Template #{qrid}'],
  ['GetInspectionTemplates', {}, 'Download Inspection Template metadata'],
  ['GetFormTemplatesShared', { ids_only: true }, 'Check for Forms updates'],
  ['GetFormTemplatesShared', {}, 'Get Form Template #{id_issue}'],
];

export function humanize({ url, data }: Pick<LoggedRequest, 'url' | 'data'>): string {
  const [address = '', query = ''] = url.split(/\?(.*)/s);
  if (address.endsWith('/login')) return 'Login';
  // A write sends its parameters as a form.
  const parameters = Object.fromEntries(new URLSearchParams(data ?? query));
  if (parameters['logout']) return 'Logout';
  const { subTT } = parameters;
  const known = LABELS.find(
    ([name, conditions]) =>
      subTT && (name === subTT || name === '') && fits(conditions, parameters),
  );
  if (!known) return sayWrite(parameters) || (data ? `${url}?${data}` : url);
  // A record made offline has no number yet.
  return known[2].replace(/ #?\{(\w+)\}/g, (gap, name: string) => {
    const value = parameters[name];
    return value ? gap.replace(`{${name}}`, value) : '';
  });
}

/** The name of a user's change, as the queue shows it; '' for other requests. */
function sayWrite(parameters: Parameters): string {
  const { subTT, fsbmt } = parameters;
  if (!subTT || !fsbmt) return '';
  const isNew = parameters['extMappings'] !== undefined || subTT === 'TenantComm';
  const write = { parameters, ...(isNew && { creates: subTT }) };
  const subject = subjectOf(write);
  return isNew && !subject ? '' : sayChange({ subTT, fsbmt, write, subject });
}

function fits(conditions: Conditions, parameters: Parameters): boolean {
  return Object.entries(conditions).every(([name, wanted]) =>
    typeof wanted === 'string' ? parameters[name] === wanted : Boolean(parameters[name]) === wanted,
  );
}
