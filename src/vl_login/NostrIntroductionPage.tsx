import { Explanation } from '../vl_common/component/page/Explanation.tsx';
import { useText } from '../vl_common/utils/useText.ts';

const { Page, Section, Card, Box, Point } = Explanation;

export function NostrIntroductionPage() {
  const text = useText();
  return (
    <Page
      title={text('vl_login.understanding_nostr_relay')}
      subtitle={text('vl_login.nostr_intro_subtitle')}
    >
      <Section title={text('vl_login.what_is_nostr_title')}>
        <Card icon="globe">{text('vl_login.nostr_explanation')}</Card>
      </Section>
      <Section title={text('vl_login.nostr_private_key_title')}>
        <Card icon="key">{text('vl_login.nostr_private_key_explanation')}</Card>
        <Card icon="code">{text('vl_login.nsec_format_explanation')}</Card>
      </Section>
      <Section title={text('vl_login.remote_signer_title')}>
        <Card icon="cloud">{text('vl_login.remote_signer_explanation')}</Card>
        <Card icon="shield">{text('vl_login.bunker_protocol_explanation')}</Card>
      </Section>
      <Section title={text('vl_login.how_to_use_title')}>
        <Box>
          <Point icon="key">{text('vl_login.how_to_use_step_1')}</Point>
          <Point icon="cloud">{text('vl_login.how_to_use_step_2')}</Point>
          <Point icon="login">{text('vl_login.how_to_use_step_3')}</Point>
        </Box>
      </Section>
    </Page>
  );
}
