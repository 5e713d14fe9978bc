// News of the router at work, for status file, report window, debug stops and the display of the search. It
// costs nothing while nobody listens.
#pragma once

#include <vector>

#include "router/search/best_first_search.h"
#include "router/search/search_news.h"

namespace kavit {

struct router_t;

// A run that finds nothing to do has no news. Those of the search also come while a tool uses it.
class route_progress_t : public search_news_t {
 public:
  virtual void runStarts(const router_t&) {}
  virtual void passStarts(const router_t&) {}
  virtual void netStarts(const router_t&, const net_t&) {}
  virtual void connectionDone(const router_t&, const std::vector<item_t*>& /*items*/, route_result_t) {}
  // Now and then while routing is tried that may not stay. The counts of the pass are those of what does.
  virtual void workGoesOn(const router_t&) {}
  virtual void passEnds(const router_t&) {}  // its counts are those of the whole board now
  virtual void runEnds(const router_t&) {}
};

class route_followers_t : public search_news_t {
 public:
  bool muted = false;  // while something is only tried

  // tell(&route_progress_t::netStarts, router, net)
  template <class News, class... Arguments>
  void tell(News news, const Arguments&... arguments) const {
    if (!muted) tellAlways(news, arguments...);
  }
  template <class News, class... Arguments>
  void tellAlways(News news, const Arguments&... arguments) const {
    // A follower may wait for the user, who may bring in others meanwhile.
    for (size_t i = 0; i < followers_.size(); ++i) (followers_[i]->*news)(arguments...);
  }

  void searchStarts(const search_t& search) override { tell(&search_news_t::searchStarts, search); }
  void nodeExpands(const search_t& search, const search_node_t& node) override {
    tell(&search_news_t::nodeExpands, search, node);
  }
  void regionExplored(const search_t& search, const box_t& box, int layer) override {
    tell(&search_news_t::regionExplored, search, box, layer);
  }
  void delayFrameChanged(const search_t& search, const delay_frame_t& frame) override {
    tell(&search_news_t::delayFrameChanged, search, frame);
  }
  void pointsTraced(const search_t& search, const std::vector<path_point_t>& points) override {
    tell(&search_news_t::pointsTraced, search, points);
  }
  void searchEnds(const search_t& search) override { tell(&search_news_t::searchEnds, search); }

 private:
  friend class following_t;
  std::vector<route_progress_t*> followers_;
};

// The follower gets the news for as long as this lasts.
class following_t {
 public:
  following_t(route_followers_t& all, route_progress_t& follower) : all_(all), follower_(follower) {
    all.followers_.push_back(&follower);
  }
  following_t(const following_t&) = delete;
  following_t& operator=(const following_t&) = delete;
  ~following_t() { std::erase(all_.followers_, &follower_); }

 private:
  route_followers_t& all_;
  route_progress_t& follower_;
};

}  // namespace kavit
