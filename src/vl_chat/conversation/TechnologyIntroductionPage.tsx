import { Explanation } from '../../vl_common/component/page/Explanation.tsx';
import { useText } from '../../vl_common/utils/useText.ts';

const { Page, Section, Card, Question } = Explanation;

const features = [
  'vl_chat.tech_intro_feature_1',
  'vl_chat.tech_intro_feature_2',
  'vl_chat.tech_intro_feature_3',
  'vl_chat.tech_intro_feature_4',
];
const deletions = [
  'vl_chat.tech_intro_delete_1',
  'vl_chat.tech_intro_delete_2',
  'vl_chat.tech_intro_delete_3',
  'vl_chat.tech_intro_delete_4',
];

/** How conversations are protected, and how they are deleted. */
export function TechnologyIntroductionPage() {
  const text = useText();
  const explain = (key: string) => (
    <Question key={key} question={text(key)} answer={text(`${key}_desc`)} />
  );
  return (
    <Page
      title={text('vl_chat.technology_introduction')}
      subtitle={text('vl_chat.tech_intro_subtitle')}
    >
      <Section>
        <Card icon="shield">{text('vl_chat.tech_intro_content_1')}</Card>
        <Card icon="cloud_off">{text('vl_chat.tech_intro_content_2')}</Card>
        <Card icon="key">{text('vl_chat.tech_intro_content_3')}</Card>
      </Section>
      <Section title={text('vl_chat.tech_intro_features_title')}>{features.map(explain)}</Section>
      <Section title={text('vl_chat.tech_intro_delete_title')}>{deletions.map(explain)}</Section>
    </Page>
  );
}
