/** The dialog that reports a community in the public directory to the operators of its server. */
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { bindText } from '../../toolkit/bind'
import { FormState } from '../../toolkit/form_state'
import { showDialog, useStored } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { LimitedField } from '../parts/limited_field'

const longestReason = 300

class ReportListingState extends FormState {
  @observable accessor reason = ''

  constructor(
    private readonly listing: core.ListingView,
    private readonly close: (sent: boolean) => void,
  ) {
    super()
  }

  send() {
    const { node: serverAddress, id: listingId } = this.listing
    return this.run(async () => {
      await core.reportListing({ serverAddress, listingId, reason: this.reason.trim() })
      this.close(true)
    })
  }
}

interface ReportListingProps {
  readonly listing: core.ListingView
  readonly close: (sent: boolean) => void
}

const ReportListing = observer(({ listing, close }: ReportListingProps) => {
  const state = useViewState(() => new ReportListingState(listing, close))
  const l = useL()
  useStored(state, `report-listing:${listing.id}`, ['reason'])
  return (
    <AppDialog
      title={l.listingReportAsk(listing.name)}
      width={400}
      action={{ key: 'listing-report-send', label: l.reportSend, run: () => state.send() }}
      {...state.progress}
    >
      <p className={dialog.text}>{l.listingReportExplain}</p>
      <LimitedField
        data-key="listing-report-reason"
        label={l.listingReportWhat}
        {...bindText(state, 'reason')}
        autoFocus
        longest={longestReason}
      />
    </AppDialog>
  )
})

/** Returns true if the report was sent. */
export const showReportListing = (listing: core.ListingView) =>
  showDialog<boolean>((close) => <ReportListing listing={listing} close={close} />, { floating: true })
