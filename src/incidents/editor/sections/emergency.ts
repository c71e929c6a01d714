/** The emergency services that came, and when. */
import { STRINGS } from '../../../core/strings/strings.ts';
import { formSection } from '../../../forms/form-section.ts';
import { questionsFor, valuesIn, type Field } from '../../fields.ts';
import { saveEmergencyServices } from '../changes.ts';
import { typeOf, type MakeSection, type Props } from '../section.ts';

const service = (name: string, id: string, label: string, tooLong: string): Field => ({
  name,
  id,
  label,
  longest: 20,
  tooLong,
});

const FIELDS: readonly Field[] = [
  service('emrgPolice', 'txtPoliceEmInc', 'POLICE', STRINGS.POLICE_TOO_LONG),
  service('emrgFire', 'txtFireEmInc', 'FIRE', STRINGS.FIRE_TOO_LONG),
  service('emrgAmbulance', 'txtAmbEmInc', 'AMBULANCE', STRINGS.AMBULANCE_TOO_LONG),
  service('emrgPerson', 'txtPersonEmInc', 'PERSON', STRINGS.PERSON_TOO_LONG),
  service('emrgOther', 'txtOtherEmInc', 'OTHER', STRINGS.OTHER_TOO_LONG),
  { name: 'emrgTime', id: 'txtTimeEmInc', label: 'TIME', kind: 'time' },
  { name: 'emrgArrival', id: 'txtArrivalEmInc', label: 'ARRIVAL', kind: 'moment' },
  { name: 'emrgDeparture', id: 'txtDepartureEmInc', label: 'DEPARTURE', kind: 'moment' },
];

export const emergencyServices: MakeSection = formSection(
  { section: 'liIncEmergencyS', fields: 'incEmergencyFields', save: 'btnSaveEmergencyInc' },
  {
    heading: 'Emergency Services',
    name: 'emergency',
    startsClosed: true,
    questions(props: Props) {
      const services = props.record.emergencyServices;
      return services || typeOf(props)?.isShowEmergency ? questionsFor(FIELDS, services ?? {}) : [];
    },
    mayAnswer: () => true,
    write: (_, answers) => saveEmergencyServices(valuesIn(FIELDS, answers)),
  },
);
