import { KnText } from '../component/KnText.tsx';
import { Explanation } from '../component/page/Explanation.tsx';
import { useText } from '../utils/useText.ts';
import { useApp } from '../VLApp.ts';

const { Page, Section, Card, Box, Question } = Explanation;

export function CircleIntroductionPage() {
  const text = useText();
  const { openRadio } = useApp().client.needs;
  return (
    <Page
      title={text('vl_common.circle_intro_title')}
      subtitle={text('vl_common.circle_intro_subtitle')}
    >
      <Section>
        <Card icon="hub">{text('vl_common.circle_intro_content_1')}</Card>
        <Card icon="storage">{text('vl_common.circle_intro_content_2')}</Card>
        {openRadio && <Card icon="wifi_tethering">{text('vl_common.circle_intro_content_3')}</Card>}
      </Section>
      <Section title={text('vl_common.circle_intro_relay_title')}>
        <Question
          question={text('vl_common.circle_intro_relay_question')}
          answer={text('vl_common.circle_intro_relay_answer')}
        />
      </Section>
      <Section title={text('vl_common.circle_intro_how_title')}>
        <Box>
          <KnText.bodyMedium>{text('vl_common.circle_intro_how_step_1')}</KnText.bodyMedium>
          <KnText.bodyMedium>{text('vl_common.circle_intro_how_step_2')}</KnText.bodyMedium>
          <KnText.bodyMedium>{text('vl_common.circle_intro_how_step_3')}</KnText.bodyMedium>
        </Box>
      </Section>
      <Section title={text('vl_common.circle_intro_faq_title')}>
        <Question
          question={text('vl_common.circle_intro_faq_question_1')}
          answer={text('vl_common.circle_intro_faq_answer_1')}
        />
        <Question
          question={text('vl_common.circle_intro_faq_question_2')}
          answer={text('vl_common.circle_intro_faq_answer_2')}
        />
      </Section>
    </Page>
  );
}
